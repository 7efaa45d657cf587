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

int Binarize(Source source, Destination destination, int level) {
    constexpr int Usual = 128, Faint = 160, NearlyPaper = 180;
    if (!Fit(source, destination)) return 0;
    const platform::GreyLines page{source.pAddr + size_t(source.nTop) * source.nScanWidth + source.nLeft,
                                   source.nScanWidth, source.nWidth, source.nHeight};
    const int darker = std::clamp(level, -50, 50);
    const platform::PrintLevels levels{Usual + darker, std::min(Faint + darker, NearlyPaper)};
    return platform::ThresholdOnPaper(page, destination.pAddr, destination.nScanWidth, levels) ? Done : 0;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({FileName, platform::SharedFiles, {platform::Export(Brindle_Bina_Ex, Binarize)}});
} // namespace
