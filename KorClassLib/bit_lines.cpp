#include "KorClassLib/bit_lines.h"
#include "KorClassLib/byte_blocks.h"
#include "KorClassLib/byte_helpers.h"
#include <algorithm>
#include <bit>
#include <cstdint>
#include <cstring>

namespace {
void FillBitRun(unsigned char* line, int first, int count, int value) {
    if (!line || count <= 0) return;
    const auto fill = [=](unsigned char& byte, int mask) { byte = (byte & ~mask) | (value & mask); };
    unsigned char* const start = line + first / 8;
    unsigned char* const last = line + (first + count - 1) / 8;
    const int startMask = 0xFF >> first % 8, lastMask = 0xFF00 >> ((first + count - 1) % 8 + 1) & 0xFF;
    if (start == last) return fill(*start, startMask & lastMask);
    fill(*start, startMask);
    std::memset(start + 1, value, last - start - 1);
    fill(*last, lastMask);
}

ByteBlock ShiftInBytes(ByteBlock block, int bits) { // negative: toward the higher bits
    return bits > 0 ? block >> bits & (0xFFu >> bits) * 0x01010101u
                    : block << -bits & (0xFFu << -bits & 0xFF) * 0x01010101u;
}

template <class Combine>
void CombineBytes(unsigned char* target, const unsigned char* source, int count, Combine combine) {
    if (target && source && count > 0) std::transform(target, target + count, source, target, combine);
}
} // namespace

void SetBitColumn(unsigned char* line, int x, int stride, int count) {
    for (line += x / 8; count > 0; --count, line += stride) *line |= 0x80 >> x % 8;
}

void ClearBitColumn(unsigned char* line, int x, int stride, int count) {
    for (line += x / 8; count > 0; --count, line += stride) *line &= ~(0x80 >> x % 8);
}

void SetBitRun(unsigned char* line, int first, int count) { FillBitRun(line, first, count, 0xFF); }

void ClearBitRun(unsigned char* line, int first, int count) { FillBitRun(line, first, count, 0); }

void CopyBitsAt(unsigned char* target, int targetBit, const unsigned char* source, int sourceBit, int count) {
    if (!target || !source || count <= 0) return;
    if (targetBit % 8 == 0 && sourceBit % 8 == 0) {
        std::memmove(target + targetBit / 8, source + sourceBit / 8, count / 8);
        targetBit += count / 8 * 8;
        sourceBit += count / 8 * 8;
        count %= 8;
    }
    for (; count > 0; --count, ++targetBit, ++sourceBit) {
        const int bit = source[sourceBit / 8] << sourceBit % 8 & 0x80, mask = 0x80 >> targetBit % 8;
        unsigned char& byte = target[targetBit / 8];
        byte = (byte & ~mask) | bit >> targetBit % 8;
    }
}

void ShiftBytes(unsigned char* bytes, int shift, int count) {
    if (!bytes || count <= 0) return;
    const int free = std::min(std::abs(shift), count), kept = count - free;
    if (shift > 0)
        std::memmove(bytes + free, bytes, kept);
    else
        std::memmove(bytes, bytes + free, kept);
    std::memset(shift > 0 ? bytes : bytes + kept, 0, free);
}

void ShiftBits(unsigned char* bytes, int shift, int count) {
    if (!bytes || count <= 0) return;
    if (std::abs(shift) >= 8) ShiftBytes(bytes, shift / 8, count);
    const int bits = std::abs(shift) % 8;
    if (bits == 0) return;
    constexpr int step = sizeof(ByteBlock);
    if (shift < 0) {
        int i = 0;
        for (; i + step < count; i += step)
            StoreBlock(bytes + i,
                       ShiftInBytes(LoadBlock(bytes + i), -bits) | ShiftInBytes(LoadBlock(bytes + i + 1), 8 - bits));
        for (; i + 1 < count; ++i) bytes[i] = bytes[i] << bits | bytes[i + 1] >> (8 - bits);
        bytes[count - 1] <<= bits;
    } else {
        int i = count;
        for (; i - step > 0; i -= step)
            StoreBlock(bytes + i - step, ShiftInBytes(LoadBlock(bytes + i - step), bits) |
                                             ShiftInBytes(LoadBlock(bytes + i - step - 1), bits - 8));
        for (--i; i > 0; --i) bytes[i] = bytes[i] >> bits | bytes[i - 1] << (8 - bits);
        bytes[0] >>= bits;
    }
}

void MoveLineBytes(unsigned char* lines, int offset, int lineBytes, int count) {
    if (!lines || offset <= 0 || offset >= lineBytes) return;
    for (; count > 0; --count, lines += lineBytes) std::memmove(lines, lines + offset, lineBytes - offset);
}

void ShiftLineBits(unsigned char* lines, int bits, int lineBytes, int count) {
    MoveLineBytes(lines, bits / 8, lineBytes, count);
    for (; count > 0; --count, lines += lineBytes) ShiftBits(lines, -(bits % 8), lineBytes);
}

void ReverseBits(unsigned char* bytes, int count) {
    const auto reverse = [](auto value) {
        value = (value >> 1 & 0x55555555u) | (value & 0x55555555u) << 1;
        value = (value >> 2 & 0x33333333u) | (value & 0x33333333u) << 2;
        return (value >> 4 & 0x0F0F0F0Fu) | (value & 0x0F0F0F0Fu) << 4;
    };
    for (; count >= static_cast<int>(sizeof(ByteBlock)); count -= sizeof(ByteBlock), bytes += sizeof(ByteBlock))
        StoreBlock(bytes, reverse(LoadBlock(bytes)));
    for (; count > 0; --count, ++bytes) *bytes = static_cast<unsigned char>(reverse(uint32_t{*bytes}));
}

void MirrorBitBlocks(unsigned char* bytes, int total, int blockSize) {
    ReverseBlocks(bytes, total, blockSize);
    ReverseBits(bytes, total);
}

void AndBytes(unsigned char* target, const unsigned char* source, int count) {
    CombineBytes(target, source, count, [](int a, int b) { return a & b; });
}

void OrBytes(unsigned char* target, const unsigned char* source, int count) {
    CombineBytes(target, source, count, [](int a, int b) { return a | b; });
}

void XorBytes(unsigned char* target, const unsigned char* source, int count) {
    CombineBytes(target, source, count, [](int a, int b) { return a ^ b; });
}

void MaskBytes(unsigned char* pixels, const unsigned char* mask, int count) {
    if (!pixels || !mask) return;
    for (int i = 0; i < count; ++i)
        if (mask[i / 8] << i % 8 & 0x80) pixels[i] = 0;
}

int CountBits(const unsigned char* line, int count) {
    if (!line || count <= 0) return 0;
    int sum = 0;
    for (; count >= 8; count -= 8) sum += std::popcount(*line++);
    return count ? sum + std::popcount(static_cast<unsigned char>(*line >> (8 - count))) : sum;
}
