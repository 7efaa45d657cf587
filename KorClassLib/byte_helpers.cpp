#include "KorClassLib/byte_helpers.h"
#include <algorithm>
#include <cstdint>

namespace {
uint32_t Load(const unsigned char* bytes) {
    uint32_t word;
    std::memcpy(&word, bytes, sizeof word);
    return word;
}
void Store(unsigned char* bytes, uint32_t word) { std::memcpy(bytes, &word, sizeof word); }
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
    for (; count >= 4; count -= 4, byte += 4) Store(byte, ~Load(byte));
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
    auto* last = first + count;
    for (; last - first >= 8; first += 4) {
        last -= 4;
        const uint32_t head = Load(first);
        Store(first, __builtin_bswap32(Load(last)));
        Store(last, __builtin_bswap32(head));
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
