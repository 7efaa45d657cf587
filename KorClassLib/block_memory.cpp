#include "KorClassLib/block_memory.h"
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"
#include <algorithm>
#include <mutex>
#include <vector>

namespace {
constexpr size_t SmallestKept = 0x10000;
constexpr size_t WholePage = 0x200000; // blocks of lines are smaller
constexpr size_t MostKept = 0x6000000; // a colour A4 page of 300 dpi: in blocks of lines, joined, and set straight

class FreeBlocks {
public:
    FreeBlocks() { m_Blocks.reserve(MostKept / SmallestKept); } // giving a block back must not need memory
    ~FreeBlocks() { Clear(); }
    void Clear() {
        const std::lock_guard lock(m_Lock);
        for (const Block& block : m_Blocks) VirtualFree(block.address, 0, MEM_RELEASE);
        m_Blocks.clear();
        m_Total = 0;
    }
    unsigned char* Take(size_t size) {
        const std::lock_guard lock(m_Lock);
        const auto latest = std::find_if(m_Blocks.rbegin(), m_Blocks.rend(), // it is still in the cache
                                         [size](const Block& block) { return block.size == size; });
        if (latest == m_Blocks.rend()) return nullptr;
        unsigned char* const address = latest->address;
        m_Blocks.erase(std::next(latest).base());
        m_Total -= size;
        return address;
    }
    bool Keep(unsigned char* address, size_t size) {
        const std::lock_guard lock(m_Lock);
        if (size < SmallestKept || size > MostKept || !MakeRoom(size)) return false;
        m_Blocks.push_back({address, size});
        m_Total += size;
        return true;
    }

private:
    struct Block {
        unsigned char* address;
        size_t size;
    };
    // Whole pages give way, the oldest first: the next sheet may have another size, and for each byte they come from
    // the system faster than small blocks.
    bool MakeRoom(size_t size) {
        while (m_Total + size > MostKept) {
            const auto page = std::ranges::find_if(m_Blocks, [](const Block& each) { return each.size >= WholePage; });
            if (page == m_Blocks.end()) return false;
            VirtualFree(page->address, 0, MEM_RELEASE);
            m_Total -= page->size;
            m_Blocks.erase(page);
        }
        return true;
    }
    std::mutex m_Lock;
    std::vector<Block> m_Blocks;
    size_t m_Total = 0;
};
FreeBlocks g_Free; // there before any thread of a driver, and longer
} // namespace

void BlockDeleter::operator()(unsigned char* block) const {
    if (!g_Free.Keep(block, size)) VirtualFree(block, 0, MEM_RELEASE);
}

void FreeSpareBlocks() { g_Free.Clear(); }

BlockMemory AllocateBlock(unsigned long long size) {
    constexpr unsigned long long Unit = 0x10000, Largest = 0x7FFFFFFF;
    const size_t whole = size_t(std::min((size + Unit - 1) / Unit * Unit, Largest));
    if (whole > MostKept) g_Free.Clear(); // with such a page, memory counts more than time
    unsigned char* block = g_Free.Take(whole);
    if (!block && size <= Largest)
        block = static_cast<unsigned char*>(VirtualAlloc(nullptr, whole, MEM_RESERVE | MEM_COMMIT, PAGE_READWRITE));
    if (!block) ThrowError(PixError::NoMemory);
    return BlockMemory(block, {whole});
}
