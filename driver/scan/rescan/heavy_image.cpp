#include "driver/scan/rescan/heavy_image.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

namespace {
HEAVYIMAGEINFO GetHeavistImageOne(SDK_DRIVERC& driver) {
    HEAVYIMAGEINFO info;
    info.Area = AreaPixels{driver.XPosition, driver.YPosition, driver.ImageWidth, driver.ImageLength};
    info.lBps = driver.BitsPerSample;
    info.lSpp = driver.SamplesPerPixel;
    info.lXResolution = driver.XResolution.Dpi();
    info.lYResolution = driver.YResolution.Dpi();
    if (driver.Dither.IsEnabled()) info.Dither = DitherPattern(driver);
    if (info.lSpp != 1) return info;
    const int window = driver.Window;
    const bool isMainWindow = window >= -1 && window <= 1;
    if (driver.m_bDropOutPerWindow || isMainWindow)
        (window >= 0 ? info.DropOutFront : info.DropOutBack) = driver.DropOut;
    if (driver.m_bColorEmphasisPerWindow || isMainWindow)
        (window >= 0 ? info.ColorEmphasisFront : info.ColorEmphasisBack) = driver.ColorEmphasis;
    return info;
}

std::optional<int> ColourKey(const std::optional<int>& dropOut, const std::optional<int>& emphasis) {
    if (!dropOut && !emphasis) return {};
    return dropOut.value_or(0) | emphasis.value_or(0) << 4;
}
std::optional<int> FrontColourKey(const HEAVYIMAGEINFO& info) {
    return ColourKey(info.DropOutFront, info.ColorEmphasisFront);
}
std::optional<int> BackColourKey(const HEAVYIMAGEINFO& info) {
    return ColourKey(info.DropOutBack, info.ColorEmphasisBack);
}
bool AreAtOdds(const std::optional<int>& first, const std::optional<int>& second) {
    return first && second && first != second;
}

// {left, top, right, bottom} at the resolutions of the result
RECT Scaled(const HEAVYIMAGEINFO& info, const HEAVYIMAGEINFO& result) {
    const auto x = [&](int value) { return ScaledPixels(value, result.lXResolution, info.lXResolution); };
    const auto y = [&](int value) { return ScaledPixels(value, result.lYResolution, info.lYResolution); };
    const AreaPixels& area = *info.Area;
    return {x(area.X), y(area.Y), x(area.X + area.Width), y(area.Y + area.Length)};
}
} // namespace

void DumpHeavyImageInfo(const HEAVYIMAGEINFO& info) {
    const AreaPixels area = info.Area.value_or(AreaPixels());
    const struct {
        const char* name;
        int value;
    } fields[] = {{"lXpos", area.X},
                  {"lYpos", area.Y},
                  {"lWidth", area.Width},
                  {"lHeight", area.Length},
                  {"lBps", info.lBps},
                  {"lSpp", info.lSpp},
                  {"lXResolution", info.lXResolution},
                  {"lYResolution", info.lYResolution},
                  {"lDither", info.Dither.value_or(0)},
                  {"lDropOutFront", info.DropOutFront.value_or(0)},
                  {"lDropOutBack", info.DropOutBack.value_or(0)},
                  {"lColorEmphasisFront", info.ColorEmphasisFront.value_or(0)},
                  {"lColorEmphasisBack", info.ColorEmphasisBack.value_or(0)}};
    for (const auto& [name, value] : fields) WriteDriverLogF("lpHeavyImage->%s = %d", name, value);
}

HEAVYIMAGEINFO GetHeavistImageMulti(Driver& d) {
    const int first = d.ScanType == ScanTypeC::Duplex ? -d.WindowCountBack : 0, last = d.WindowCountFront;
    std::optional<HEAVYIMAGEINFO> heaviest;
    for (int window = first; window <= last; ++window) {
        const Selected selected(d.Window, window);
        const HEAVYIMAGEINFO one = GetHeavistImageOne(d);
        WriteDriverLogF("Window = %d", window);
        WriteDriverLog("GetHeavistImageOne returns");
        DumpHeavyImageInfo(one);
        heaviest = heaviest ? d.MergeHeavyImageInfo(one, *heaviest) : one;
    }
    WriteDriverLog("GetHeavistImageMulti returns");
    DumpHeavyImageInfo(*heaviest);
    return *heaviest;
}

// Drop-out and emphasis happen in the scanner: where two windows want different ones, only a colour scan serves both.
HEAVYIMAGEINFO SDK_DRIVERC::MergeHeavyImageInfo(const HEAVYIMAGEINFO& first, const HEAVYIMAGEINFO& second) {
    HEAVYIMAGEINFO result;
    result.lBps = std::max(first.lBps, second.lBps);
    result.lSpp = std::max(first.lSpp, second.lSpp);
    if (AreAtOdds(FrontColourKey(first), FrontColourKey(second)) ||
        AreAtOdds(BackColourKey(first), BackColourKey(second))) {
        result.lBps = 8;
        result.lSpp = 3;
    } else {
        using Info = HEAVYIMAGEINFO;
        for (auto field :
             {&Info::DropOutFront, &Info::DropOutBack, &Info::ColorEmphasisFront, &Info::ColorEmphasisBack})
            result.*field = first.*field ? first.*field : second.*field;
    }
    result.lXResolution = std::max(first.lXResolution, second.lXResolution);
    result.lYResolution = std::max(first.lYResolution, second.lYResolution);
    for (const HEAVYIMAGEINFO* info : {&first, &second}) {
        if (!info->Area) continue;
        RECT area = Scaled(*info, result);
        if (result.Area) {
            const AreaPixels& known = *result.Area;
            area = {std::min(area.left, known.X), std::min(area.top, known.Y),
                    std::max(area.right, known.X + known.Width), std::max(area.bottom, known.Y + known.Length)};
        }
        result.Area = AreaPixels{area.left, area.top, area.right - area.left, area.bottom - area.top};
    }
    result.Dither = std::max(first.Dither, second.Dither);
    return result;
}
