// Text enhancement of a printed A4 page of 300 dpi, against Leptonica's look for the paper's shade and its evening
// alone
#include "bench/bench.h"
#include "platform/makers/leptonica.h"
#include "platform/makers/paper_threshold.h"
#include <vector>

namespace {
double GetRatio() {
    constexpr int Width = 2480, Length = 3508, LineBytes = (Width + 31) / 32 * 4;
    std::vector<unsigned char> grey, bits(size_t(LineBytes) * Length);
    for (int y = 0; y < Length; ++y)
        for (int x = 0; x < Width; ++x) grey.push_back(y % 50 < 25 && x % 20 < 5 ? 40 : 230); // lines of letters
    const platform::PixPtr page = platform::ToPix(grey.data(), Width, Width, Length, 8);
    return bench::Ratio(
        [&] {
            platform::ThresholdOnPaper({grey.data(), Width, Width, Length}, bits.data(), LineBytes, {128, 160});
        },
        [&] { platform::PixPtr(pixBackgroundNormSimple(page.get(), nullptr, nullptr)); });
}

[[maybe_unused]] const bool registered = bench::Add("text.enhancement", 1.5, GetRatio);
} // namespace
