#include "platform/makers/brindle.h"
#include "platform/library_table.h"
#include "platform/makers/paper_threshold.h"
#include <algorithm>

namespace {
using namespace brindle;

bool Fit(const Source& source, const Destination& destination) {
    return source.nScanWidth % 4 == 0 && source.nLeft >= 0 && source.nLeft + source.nWidth <= source.nScanWidth &&
           source.nTop >= 0 && source.nTop + source.nHeight <= source.nLines &&
           destination.nScanWidth * 8 >= source.nWidth && destination.nSize >= destination.nScanWidth * source.nHeight;
}

// Tints of fine dots stay above mid grey. So does faint or thin print: where a page has no darker one, more is black.
int Threshold(PIX* even, int level) {
    constexpr int MidGrey = 128, ForFaintPrint = 160, NearlyPaper = 180, Sampled = 4; // each fourth pixel and line
    int print = 0, paper = 0;
    pixSplitDistributionFgBg(even, 0, Sampled, nullptr, &print, &paper, nullptr);
    const int usual = (print + paper) / 2 > ForFaintPrint ? ForFaintPrint : MidGrey;
    return std::min(usual + std::clamp(level, -50, 50), NearlyPaper);
}

// The paper is made equally light everywhere; then one threshold serves.
int Binarize(Source source, Destination destination, int level) {
    if (!Fit(source, destination)) return 0;
    const platform::GreyLines page{source.pAddr + size_t(source.nTop) * source.nScanWidth + source.nLeft,
                                   source.nScanWidth, source.nWidth, source.nHeight};
    const auto blacken = [=](PIX* grey) {
        const platform::PixPtr even = platform::Owned(pixBackgroundNormSimple(grey, nullptr, nullptr));
        return pixThresholdToBinary(even.get(), Threshold(even.get(), level));
    };
    return platform::ThresholdOnPaper(page, destination.pAddr, destination.nScanWidth, blacken) ? Done : 0;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({FileName, platform::SharedFiles, {platform::Export(Brindle_Bina_Ex, Binarize)}});
} // namespace
