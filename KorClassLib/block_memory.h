// Memory for image data. A large block that is given back serves the next image: fresh memory from the system takes
// longer than most work on a block of lines.
#pragma once
#include <cstddef>
#include <memory>

struct BlockDeleter {
    size_t size = 0;
    void operator()(unsigned char* block) const;
};
using BlockMemory = std::unique_ptr<unsigned char[], BlockDeleter>;
BlockMemory AllocateBlock(unsigned long long size); // not cleared; throws PixError::NoMemory
void FreeSpareBlocks();
