// Answers of the family to questions that settings and scan steps ask of every model
#include "driver/Bexa/bexa_driver.h"
#include <algorithm>

// The counters of the imprinter start again with a file, count pages, or stand still.
static Choice CounterReasons(int defaultValue) { return List({0, 3, 4}, defaultValue); }
Choice BexaDriver::GetEndorserIncReasonChoice(int defaultValue) { return CounterReasons(defaultValue); }
Choice BexaDriver::GetEndorserResetReasonChoice(int defaultValue) { return CounterReasons(defaultValue); }

// 55 mm x 70 mm are the smallest sheet that the feeder takes.
void BexaDriver::SetPageSizeLimits(RationalLimits& width, RationalLimits& length) {
    width = {{550, 254}, m_MaxWidth};
    length = {{700, 254}, m_MaxLength};
}

Rational BexaDriver::GetMaxLengthInches() {
    return SDK_DRIVERC::GetMaxLengthInches() + Rational(2 * m_MarginRange.maximum * 10, 254);
}

// ---- Whether one scan does for several purposes ----

bool BexaDriver::IsImageAnalysable() {
    return Compression == NoCompression && BitsPerSample == 1 && SamplesPerPixel == 1 && FilterTextEnhanced == 0 &&
           DitherPattern(*this) != DitherPatternOfScanner;
}
bool BexaDriver::IsImageAutoSize() { return TagAutoSize != 0 && !IsReSampled() && IsImageAnalysable(); }
bool BexaDriver::IsImageBlankSkip() { return TagBlankSkip != 0 && !IsReSampled() && IsImageAnalysable(); }

static bool NeedOneScanEach(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second) {
    const auto differ = [](int one, int other) { return one != 0 && other != 0 && one != other; };
    return differ(first.lBps * first.lSpp, second.lBps * second.lSpp) ||
           differ(first.lXResolution, second.lXResolution) || differ(first.lYResolution, second.lYResolution) ||
           (first.Dither && second.Dither && first.Dither != second.Dither) ||
           (first.Area && second.Area && first.Area != second.Area);
}

// The scanner keeps a page in grey or colour, at one of two resolutions. Windows that differ are made from that.
HEAVYIMAGEINFO BexaDriver::MergeHeavyImageInfo(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second) {
    HEAVYIMAGEINFO merged = SDK_DRIVERC::MergeHeavyImageInfo(first, second);
    if (FilterEnhancedColor == 0 && !NeedOneScanEach(first, second)) return merged;
    const auto raise = [](int& resolution, int& position, int& size) {
        const int kept = resolution > 300 ? 600 : 300;
        const Rational scale(kept, resolution);
        position = (position * scale).IntegerPart();
        size = (size * scale).IntegerPart();
        resolution = kept;
    };
    AreaPixels area = merged.Area.value_or(AreaPixels());
    raise(merged.lXResolution, area.X, area.Width);
    raise(merged.lYResolution, area.Y, area.Length);
    if (merged.Area) merged.Area = area;
    merged.lBps = 8;
    merged.Dither.reset();
    return merged;
}
