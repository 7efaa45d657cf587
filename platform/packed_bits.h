// Pixels of 1 bit, the first one in the top bit of its byte, from and to a byte a pixel: eight at a time
#pragma once
#include <bit>
#include <cstdint>
#include <cstring>

namespace platform {

static_assert(std::endian::native == std::endian::little, "the first of eight pixels is the low byte of their word");
inline constexpr std::uint64_t LowBits = 0x0101010101010101, Diagonal = 0x8040201008040201;

// 255 for a set bit, else 0; all pixels of so many bytes
inline void UnpackBits(std::uint8_t* pixels, const std::uint8_t* bits, int bytes) {
    for (int i = 0; i < bytes; ++i) {
        const std::uint64_t eight = (bits[i] * Diagonal >> 7 & LowBits) * 0xFF;
        std::memcpy(pixels + 8 * i, &eight, sizeof eight);
    }
}

// A set bit for 128 and more; 0 behind the last pixel
inline void PackBits(std::uint8_t* bits, const std::uint8_t* pixels, int width) {
    for (int x = 0; x < width; x += 8) {
        std::uint64_t eight = 0;
        std::memcpy(&eight, pixels + x, width - x < 8 ? width - x : 8);
        bits[x / 8] = std::uint8_t((eight >> 7 & LowBits) * Diagonal >> 56);
    }
}

} // namespace platform
