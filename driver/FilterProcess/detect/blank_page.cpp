#include "driver/FilterProcess/detect/blank_page.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/libraries/page_detectors.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/registry_key.h"

// The borders do not count: they have the shadows of the paper's edges, punch holes and staples.
bool IsBlankPage(const CImageInfo& page, int perMille, int slice, const CRegistryKey* general) {
    constexpr DWORD UsualBorder = 10, WholePage = 50; // percent, on each side
    WriteDriverLogF("IsBlankPage  xpos %d, ypos %d, width %d, height %d, sync %d", page.GetOffsetX(), page.GetOffsetY(),
                    page.GetWidth(), page.GetHeight(), page.Sync());
    const DWORD told = general ? general->GetDword("IsBlankPage inner value", UsualBorder) : UsualBorder;
    const DWORD border = told < WholePage ? told : UsualBorder;
    CImageInfo middle = CImageInfo::View(page);
    middle.CropCenter((100 - 2.0 * border) / 100);

    const CBlankPageDetect detector(perMille, slice, page.IsWhiteZero());
    WriteDriverLogF("IsBlankPage: nDeciPercent=%d, nSlice=%d", perMille, slice);
    SaveDebugImage(middle, "isblank");
    return detector.IsBlank(*middle.GetHeader());
}
