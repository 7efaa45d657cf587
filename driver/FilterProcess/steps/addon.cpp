// The endorser's text, printed into the image
#include "driver/FilterProcess/libraries/addon.h"
#include "driver/FilterProcess/steps/steps.h"
#include "driver/log/driver_log.h"
#include <algorithm>

namespace {
ADDONINFO PlacedText(const FilterParameter& parameter, const FilterContext& context) {
    constexpr int LowestText = 1'000'000; // far below any sheet
    ADDONINFO info = *parameter.lpAddonInfo;
    if (const int highest = context.GetSettingWithin(0, LowestText, "Addon Y min"))
        info.lPaperOffsetY = std::max(info.lPaperOffsetY, highest);
    return info;
}

// The suffix tells the driver's print from the imprinter's.
void PrintPage(CImageInfo& page, ADDONINFO info) {
    lstrcpynA(info.stAddString, (std::string(info.stAddString) + " - DRIVER -").c_str(), sizeof info.stAddString);
    CAddon addon;
    addon.SetParameters(info);
    addon.SetAddonType2();
    addon.PrintPage(page);
}

// No scan needs it: a page with such a text is worked on as a whole.
void PrintBlock(CImageInfo& block, const FilterParameter& parameter, FilterContext& context, bool isLast) {
    const bool isFirst = !context.m_cfAddon;
    if (isFirst) context.m_cfAddon = std::make_unique<CAddon>();
    auto& addon = static_cast<CAddon&>(*context.m_cfAddon);
    if (isFirst) {
        addon.SetParameters(PlacedText(parameter, context));
        addon.BeginPrint(block);
    }
    addon.PrintBlock(block);
    if (isLast) addon.EndPrint();
}
} // namespace

ImagePtr FLTAddon(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || !parameter.Is(FilterState2::AddOn)) return image;
    if (!parameter.HasAddonText()) {
        WriteDriverLog("SDK_DRIVERC::FLTAddon::IsAddonDataIncome");
        return image;
    }
    const bool wasWhiteZero = image->IsWhiteZero();
    image->SetWhiteIsZero(image->GetBitsPerPixel() == 1); // the library cannot see the polarity
    if (IsWholePage(flags))
        PrintPage(*image, PlacedText(parameter, context));
    else
        PrintBlock(*image, parameter, context, flags & LastBlock);
    image->SetWhiteIsZero(wasWhiteZero);
    return image;
}
