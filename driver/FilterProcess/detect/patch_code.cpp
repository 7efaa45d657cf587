#include "driver/FilterProcess/detect/patch_code.h"
#include "driver/FilterProcess/libraries/page_detectors.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/millimetres.h"

namespace {
// By the library's code
constexpr struct Patch {
    int barType;
    const char* name;
} Patches[] = {{0, "None"},
               {PATCH_I, "TAG_BAR_TYPE_PATCH_I (PAGE B)"},
               {PATCH_II, "TAG_BAR_TYPE_PATCH_II (FILE B)"},
               {PATCH_III, "TAG_BAR_TYPE_PATCH_III (BATCH B)"},
               {PATCH_IV, "TAG_BAR_TYPE_PATCH_IV (PAGE A)"},
               {PATCH_TRANSFER, "TAG_BAR_TYPE_PATCH_TRANSFER (FILE A)"},
               {PATCH_VI, "TAG_BAR_TYPE_PATCH_VI (BATCH A)"}};

const Patch& PatchOf(int code) { return Patches[code > 0 && code < std::ssize(Patches) ? code : 0]; }

int DetectBlackBars(CPatchCodeDetect& detector, const CImageInfo& page) {
    if (page.IsWhiteZero()) return detector.Detect(*page.GetHeader());
    const ImagePtr inverted = page.Clone();
    inverted->SetWhiteIsZero(true);
    return detector.Detect(*inverted->GetHeader());
}
} // namespace

int DetectPatchCode(const CImageInfo& image, const PatchSearch& search, int marginMillimetres) {
    constexpr int Threshold = 32, AllTypes = 0x3F;
    const POINT resolution{image.GetXResolution(), image.GetYResolution()},
        sheet{search.sheetWidth, search.sheetLength};
    const ImageArea place{0, 0, image.GetWidth(), image.GetHeight()};
    WriteDriverLogF("DetectPatchCode: XRes=%d, YRes=%d, PageW=%d, PageL=%d, PageOri=%d, XPos=%d, YPos=%d, W=%d, L=%d, "
                    "DetOri=%d, DetPatchType=%d",
                    resolution.x, resolution.y, sheet.x, sheet.y, search.sheet.AsSetting(), place.x, place.y,
                    place.width, place.height, search.edge.AsSetting(), search.patchTypes);
    CPatchCodeDetect detector(search.edge.Quarters(), search.patchTypes & AllTypes);
    const POINT margin{PixelsFromMillimetres(marginMillimetres, resolution.x),
                       PixelsFromMillimetres(marginMillimetres, resolution.y)};
    if (!detector.SetSearchArea(resolution, sheet, place, margin)) {
        WriteDriverLog("Detected Patchcode Type is TAG_BAR_TYPE_NONE");
        return 0;
    }
    detector.SetThreshold(Threshold);
    const Patch& patch = PatchOf(DetectBlackBars(detector, image));
    WriteDriverLogF("Detected Patchcode Type is %s", patch.name);
    return patch.barType;
}
