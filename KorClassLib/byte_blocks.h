// Blocks of 16 bytes, for the loops that run over whole pages. Addresses need no alignment.
#pragma once
#include <cstddef>
#include <cstdint>
#include <cstring>

using ByteBlock = uint32_t __attribute__((vector_size(16)));

inline ByteBlock LoadBlock(const void* bytes) {
    ByteBlock block;
    std::memcpy(&block, bytes, sizeof block);
    return block;
}

inline void StoreBlock(void* bytes, ByteBlock block) { std::memcpy(bytes, &block, sizeof block); }
