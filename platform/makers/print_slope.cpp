#include "platform/makers/print_slope.h"
#include "platform/makers/leptonica.h"
#include "platform/packed_bits.h"
#include <cmath>
#include <numbers>
#include <vector>

namespace platform {
namespace {

// Light is set, as black print would be.
PixPtr LightPrintOf(const Raster& image) {
    if (image.depth == 1) {
        PixPtr print = ToPix(image.pixels, int(image.lineBytes), image.width, image.height, 1);
        if (image.whiteIsZero) pixInvert(print.get(), print.get());
        return print;
    }
    const int lineBytes = (image.width + 7) / 8;
    std::vector<std::uint8_t> line(image.width), bits(size_t(lineBytes) * image.height);
    for (int y = 0; y < image.height; ++y) {
        for (int x = 0; x < image.width; ++x) line[x] = image.Lightness(x, y) >= Raster::DarkestPrint ? 0xFF : 0;
        PackBits(&bits[size_t(y) * lineBytes], line.data(), image.width);
    }
    return ToPix(bits.data(), lineBytes, image.width, image.height, 1);
}

// Of the lines of print, in degrees; none: there are too few
std::optional<float> FindSkew(const Raster& image) {
    constexpr int LargeImage = 800; // pixels; a small one would lose its letters in a coarser copy
    constexpr float Steepest = 5, Step = 0.5F, Exactness = 0.01F; // degrees
    constexpr float LeastConfidence = 1.5F;
    const int coarseness = std::min(image.width, image.height) > LargeImage ? 2 : 1;
    float degrees = 0, confidence = 0;
    const bool hasFailed = pixFindSkewSweepAndSearch(LightPrintOf(image).get(), &degrees, &confidence, 2 * coarseness,
                                                     coarseness, Steepest, Step, Exactness) != 0;
    return hasFailed || confidence < LeastConfidence ? std::nullopt : std::optional(degrees);
}

} // namespace

std::optional<double> FindPrintSlope(const Raster& image) {
    constexpr float LeastAngle = 0.2F; // degrees; print is no more exact
    constexpr float Disagreement = 1;
    const std::optional<float> degrees = FindSkew(image);
    if (!degrees) return {};
    if (std::abs(*degrees) < LeastAngle) return 0;
    // The lines of a picture may slant on an upright sheet, but its title does not.
    Raster upper = image, lower = image;
    upper.height = image.height / 2;
    lower.height -= upper.height;
    lower.pixels = image.Line(upper.height);
    const std::optional<float> above = FindSkew(upper), below = FindSkew(lower);
    if (above && below && std::abs(*above - *below) > Disagreement) return 0;
    return -std::tan(*degrees * std::numbers::pi / 180);
}

} // namespace platform
