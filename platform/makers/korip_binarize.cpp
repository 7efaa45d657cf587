// korip: grey to black and white, and the threshold that suits a page
#include "platform/library_table.h"
#include "platform/makers/korip_errors.h"
#include "platform/makers/korip_filters.h"
#include "platform/makers/leptonica.h"
#include <algorithm>
#include <numeric>
#include <span>
#include <vector>

namespace {
using namespace korip;
using platform::Export;

// Of colour, the green: it is nearest to what the eye takes for light and dark.
platform::PixPtr GreyOf(const IMAGEINFO& image) {
    if (image.lSpp == 1) return platform::ToPix(image.lpBuffer, image.lSync, image.lWidth, image.lHeight, 8);
    Require(image.lSpp == 3 && image.lRGBOrder == 0);
    std::vector<unsigned char> green;
    for (ptrdiff_t y = 0; y < image.lHeight; ++y)
        for (ptrdiff_t x = 0; x < image.lWidth; ++x) green.push_back(image.lpBuffer[y * image.lSync + 3 * x + 1]);
    return platform::ToPix(green.data(), image.lWidth, image.lWidth, image.lHeight, 8);
}

int Binalize(IMAGEINFO* destination, IMAGEINFO* source, BinalizeRecord* record) {
    return Attempt([&] {
        Require(source->lBps == 8 && destination->lBps * destination->lSpp == 1);
        Require(destination->lWidth == source->lWidth && destination->lHeight >= source->lHeight);
        if (source->lWidth <= 0 || source->lHeight <= 0) return;
        const auto grey = GreyOf(*source);
        PIX* const bits = record->lMode == ErrorDiffusion
                              ? pixDitherToBinary(grey.get())
                              : pixThresholdToBinary(grey.get(), std::clamp(record->lSlice, 0, 256));
        platform::FromPix(platform::Owned(bits), destination->lpBuffer, destination->lSync);
    });
}

// Each band is worked on by itself: there is nothing to keep between calls.
int NoHandle(BinalizeRecord*) { return 1; }

int SliceLevel(int brightness) { return brightness; }

double Sum(std::span<const unsigned> bins) { return std::accumulate(bins.begin(), bins.end(), 0.0); }

int Judge(JudgeRecord* record) {
    const std::span bins(record->pBins, record->dwBinCount);
    return 2 * Sum(bins.subspan(bins.size() / 2)) >= Sum(bins) ? Positive : 0;
}

// The first bin of the light side, where the variance between the two sides is largest (Otsu). Empty bins between
// print and paper are all equally good: their middle is taken. A page of one grey gives the middle of all bins.
size_t BestSplit(std::span<const unsigned> bins) {
    double weighted = 0;
    for (size_t bin = 0; bin < bins.size(); ++bin) weighted += double(bin) * bins[bin];
    const double all = Sum(bins);
    double dark = 0, darkWeighted = 0, best = 0;
    size_t first = 0, last = bins.size();
    for (size_t split = 1; split < bins.size(); ++split) {
        dark += bins[split - 1];
        darkWeighted += double(split - 1) * bins[split - 1];
        const double light = all - dark;
        if (dark == 0 || light == 0) continue;
        const double distance = (weighted - darkWeighted) / light - darkWeighted / dark;
        const double variance = dark * light * distance * distance;
        if (variance > best) first = split;
        if (variance >= best) last = split;
        best = std::max(best, variance);
    }
    return (first + last) / 2;
}

int Brightness(ExposureRecord* record) {
    const std::span bins(record->pBins, record->dwBinCount);
    const int threshold = bins.empty() ? 128 : static_cast<int>(BestSplit(bins) * 256 / bins.size());
    return std::max(255 - threshold, 1);
}

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {FileName,
     platform::SharedFiles,
     {Export(BinalizeRectEx, Binalize), Export(CreateBinalizeHandle, NoHandle), Export(ReleaseBinalizeHandle, NoHandle),
      Export(BrightnessToSlicelevel, SliceLevel), Export(NegaPosiJudge, Judge), Export(Hist2Brightness, Brightness)}});
} // namespace
