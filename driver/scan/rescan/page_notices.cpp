#include "driver/scan/rescan/page_notices.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/libraries/direction_detect.h"
#include "driver/FilterProcess/libraries/page_detectors.h"
#include "driver/FilterProcess/libraries/width_detect.h"
#include "driver/log/driver_log.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/rescan/image_reception.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"

namespace {
bool IsDirectionOpen(Driver& d) { return d.RecognizeDirection != 0 && !d.Side().direction.bRequested; }

// For a copy that is cut to its paper: in black and white, dark paper and dark print would pass for the ground.
ImageRequest WithShades(Driver& d, ImageRequest copy) {
    if (!IsSizeFoundInImage(d)) return copy;
    copy.lBps = 8;
    copy.lSpp = GetPageRequest(d).lSpp;
    return copy;
}

// By the scanner, the size comes with the page itself, which then waits in its buffer.
void ReScanSizeNotice(Driver& d, bool prescan) {
    if (d.TagAutoSize == 0) return WriteDriverLog("ReScan SizeNotice Not AutoSize");
    if (!d.CanReScanSize()) return;
    if (!IsSizeOpen(d)) return WriteDriverLog("ReScanSizeNotice skip (lpScanArea->bSizeNotice)");
    WriteDriverLog("ReScanSizeNotice START");
    const bool takesCopy = prescan || IsSizeFoundInImage(d);
    const ImageRequest form = takesCopy ? WithShades(d, CWidthDetect().GetParam()) : GetPageRequest(d);
    CPageImageBuffer& page = d.BufferOf(d.m_bKor_Front);
    EraseOnFailure(d, [&] {
        AskForImage(d, takesCopy ? &form : nullptr);
        ImageDataReceive(d, form, page, {});
        SizeDetect(d, form, page);
    });
}

void ReScanPatchCodeNotice(Driver& d) {
    if (!SeparatesByPatchCode(d))
        return WriteDriverLogF("ReScanPatchCodeNotice return because %s",
                               d.PatchcodeEnable == 1 ? "TAG_DETECTJOBSEP_OFF" : "not TAG_PATCH_ENABLE_ON");
    if (d.m_Patch.IsLookedAt()) return WriteDriverLog("PatchCodeDetectProcDone");
    WriteDriverLog("ReScanPatchCodeNotice Start");
    const bool asFed = IsCopyAsFed(d);
    CPageImageBuffer copy;
    ReScanCopy(d, CPatchCodeDetect().GetParam(), asFed, copy);
    DetectPatchCodeSeparator(d, copy, asFed);
}

void ReScanBlankSkipCodeNotice(Driver& d) {
    if (!SkipsBlankPages(d)) return;
    WriteDriverLog("ReScanBlankSkipCodeNotice START");
    CPageImageBuffer copy;
    ImageRequest form = CBlankPageDetect().GetParam();
    // Deskew cuts it anew. Patch codes are looked for in it too, and need black and white.
    if (d.Deskew != 0 && !SeparatesByPatchCode(d)) form = WithShades(d, form);
    ReScanCopy(d, form, IsCopyAsFed(d), copy);
    SaveDebugImage(*copy.pPage, "blankskip");
    CPageImageBuffer& page = d.BufferOf(d.m_bKor_Front);
    page.pPage = std::move(copy.pPage);
    page.m_Parameter = copy.m_Parameter;
}
} // namespace

bool IsCopyAsFed(Driver& d) { return (IsSizeOpen(d) && !d.GetReSamplingAutoSizeOnly()) || IsDirectionOpen(d); }

bool ReScanNotice(Driver& d, Notice notice, bool prescan) {
    constexpr int ThumbnailResolution = 100;
    if (!NeedsImageAnalysis(d)) return false;
    switch (notice) {
    case Notice::Direction: ReScanDirectionNotice(d); break;
    case Notice::Size: ReScanSizeNotice(d, prescan); break;
    case Notice::PatchCode: ReScanPatchCodeNotice(d); break;
    case Notice::BlankSkip: ReScanBlankSkipCodeNotice(d); break;
    case Notice::Thumbnail: ReScanWindow(d, ThumbnailResolution, 0, 0); break;
    }
    return true;
}

void ReScanDirectionNotice(Driver& d) {
    if (!IsDirectionOpen(d)) return;
    WriteDriverLog("ReScanDirectionNotice");
    CDirectionDetect detector;
    CPageImageBuffer copy;
    ReScanCopy(d, detector.GetParam(), true, copy);
    SaveDebugImage(*copy.pPage, "direction");

    int degrees = 0;
    const int failure = detector.Recognize(*copy.pPage->GetHeader(), degrees);
    WriteDriverLogF("CRecognizeDirection return %d (direction=%d)", failure, degrees);
    const DirectionResult found{.bRequested = true, .bDetected = failure == 0, .turn = Turn::OfDegrees(degrees)};
    d.Side().direction = found;
    d.RecognizedAngle = found.bDetected ? found.turn.AsSetting() : int(d.TotalOrientation);
}

bool IsDirectionFound(Driver& d) { return d.RecognizeDirection != 0 && d.OwnsScan() && d.Side().direction.bDetected; }

void ReScanPreScanNotice(Driver& d, CPageImageBuffer& page) {
    if (d.TagPreScan == 0) return;
    ReScanWindow(d, d.XResolution.Dpi(), d.SamplesPerPixel, d.BitsPerSample);
    ImageDataReceive(d, GetPageRequest(d), page, {});
}
