// Pixels as the libraries that look for paper are handed them
#pragma once
#include <algorithm>
#include <cstddef>
#include <cstdint>

namespace platform {

struct Raster {
    std::uint8_t* pixels = nullptr;
    std::ptrdiff_t lineBytes = 0;
    int width = 0, height = 0;
    int depth = 8;            // bits a pixel: 1, 8, or 24 with the colours pixel by pixel
    bool whiteIsZero = false; // of 1-bit pixels; in all others 0 is black

    std::uint8_t* Line(int y) const { return pixels + y * lineBytes; }

    // How far a pixel is from the scanner's black ground. A deep red or blue is dark as a grey, but no ground.
    int Lightness(int x, int y) const {
        const std::uint8_t* const line = Line(y);
        if (depth == 1) return (line[x / 8] >> (7 - x % 8) & 1) != whiteIsZero ? 255 : 0;
        if (depth == 8) return line[x];
        const int red = line[3 * x], green = line[3 * x + 1], blue = line[3 * x + 2];
        const int colour = std::max(red, std::max(green, blue)) - std::min(red, std::min(green, blue));
        return std::max((red + 2 * green + blue) / 4, 3 * colour / 2);
    }
    static constexpr int BlackGround = 24, UsualGround = 64, GreyGround = 104; // at their lightest
    static constexpr int DarkestPrint = 128;                                   // of the light print on dark paper
};

} // namespace platform
