#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/byte_blocks.h"
#include <algorithm>
#include <array>
#include <bit>

namespace {
ByteBlock Reversed(ByteBlock block) {
    const auto [first, second] = std::bit_cast<std::array<uint64_t, 2>>(block);
    return std::bit_cast<ByteBlock>(std::array{__builtin_bswap64(second), __builtin_bswap64(first)});
}
} // namespace

const char* StrChrMB(const char* text, char character) {
    for (; text && *text; text = CharNextA(text))
        if (*text == character) return text;
    return nullptr;
}

const char* StrRChrMB(const char* text, char character) {
    const char* last = nullptr;
    for (; (text = StrChrMB(text, character)); ++text) last = text;
    return last;
}

void InvertBytes(void* bytes, size_t count) {
    auto* byte = static_cast<unsigned char*>(bytes);
    if (!byte) return;
    for (; count > 0; --count, ++byte) *byte = ~*byte;
}

void CopyInverted(void* target, const void* source, size_t count) {
    if (!target || !source) return;
    const size_t skipped = count % 4;
    auto* to = static_cast<unsigned char*>(target) + skipped;
    SafeMove(to, static_cast<const unsigned char*>(source) + skipped, count - skipped);
    InvertBytes(to, count - skipped);
}

void ReverseBytes(void* bytes, size_t count) {
    auto* first = static_cast<unsigned char*>(bytes);
    if (!first) return;
    constexpr int step = sizeof(ByteBlock);
    const unsigned char* next = first + count; // of an image: the next line, which nobody else sees coming
    auto* last = first + count;
    for (; last - first >= 2 * step; first += step, next += 2 * step) {
        last -= step;
        __builtin_prefetch(next);
        const ByteBlock head = LoadBlock(first);
        StoreBlock(first, Reversed(LoadBlock(last)));
        StoreBlock(last, Reversed(head));
    }
    std::reverse(first, last);
}

void ReverseBlocks(void* bytes, size_t total, size_t blockSize) {
    if (!bytes || blockSize == 0) return;
    auto* block = static_cast<unsigned char*>(bytes);
    for (; total >= blockSize; total -= blockSize, block += blockSize) ReverseBytes(block, blockSize);
}

void SwapBytes16(void* words, size_t bytes) {
    auto* byte = static_cast<unsigned char*>(words);
    for (; byte && bytes >= 2; bytes -= 2, byte += 2) std::swap(byte[0], byte[1]);
}
