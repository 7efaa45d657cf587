#include "driver/scan/blank_skip.h"
#include "driver/FilterProcess/detect/blank_page.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/log/driver_log.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/sheet_life.h"
#include "driver/scan/whole_page.h"

namespace {
// ---- Getting the side ----

// A sheet that is loaded is looked at to its end: a stop would eject it unseen. In a batch the scanner sees to that.
void CheckStop(Driver& d, int procCode) {
    const bool isScanned = d.m_ScannerState.Is(bScan);
    if (isScanned ? !d.m_bBatchMode : d.m_bPageFed) return;
    if (procCode != PaperQuestion && d.m_bScanCancel) ThrowError(PixError::Cancelled);
    d.CheckPanelStop(procCode);
    if (!isScanned && d.m_Keys.IsStopPressed()) ThrowError(PixError::NoPage);
}

void FeedSide(Driver& d, int procCode) {
    if (!d.IsPageBuffered()) CheckStop(d, procCode);
    d.CheckSheetLost();
    if (d.IsReSampled() && !d.m_ScannerState.Is(bScan)) {
        d.FeedPage();
        CreateFilterParams(d);
    }
    if (d.TagPreScan != 0 && !d.GetPageImageBuffer().bPreScanData) d.PreScanFunction(BlankSkipPrescan);
    PreReadPage(d, procCode);
}

// The copy that is judged would not do: in black and white, dark print passes for the ground.
void FindSizeInImage(Driver& d) {
    if (d.IsPageBuffered() || d.IsImageBlankSkip() || !IsSizeFoundInImage(d) || !IsSizeOpen(d)) return;
    ReScanNotice(d, Notice::Size);
    d.RestoreScanArea(d.Window);
}

// The page itself where it will do, else a copy
void BufferSide(Driver& d) {
    if (d.IsPageBuffered()) return;
    if (d.IsImageBlankSkip()) {
        d.AskForPage();
        SizeNotice(d);
        ReadPageToEnd(d);
    } else {
        ReScanNotice(d, Notice::BlankSkip);
        CPageImageBuffer& copy = d.BufferOf(d.m_bKor_Front);
        copy.bImageFilterDone = copy.bPageComplete = true;
    }
}

// ---- Judging it ----

// Its few bars do not make a separator blank.
bool IsSeparator(Driver& d, bool asFed) {
    if (!SeparatesByPatchCode(d)) return false;
    return d.m_Patch.IsLookedAt() || DetectPatchCodeSeparator(d, d.GetPageImageBuffer(), asFed);
}

bool LooksBlank(Driver& d, const CPageImageBuffer& page) {
    constexpr int Slice = 128;
    if (d.m_Device.IsNoDevice()) return false;
    CImageInfo image = CImageInfo::View(*page.pPage);
    const bool isReversed = page.m_Parameter.IsReversed();
    image.SetPolarity(page.pPage->IsWhiteZero() != isReversed);
    return IsBlankPage(image, (Rational(d.BlankSkipSlice) * 1000).IntegerPart(), Slice, d.m_lpregGeneral.get());
}

void EraseJudgedPage(Driver& d) {
    const bool isFront = &d.GetPageImageBuffer() == &d.m_pPageFrontImageBuffer;
    d.DataErase({isFront, !isFront});
}

// True: the side is blank, and gone
bool WhitePaperSkip(Driver& d) {
    WriteDriverLog("WhitePaperSkip");
    CPageImageBuffer& page = d.GetPageImageBuffer();
    if (!page.bPageComplete) {
        WriteDriverLog("WhitePaperSkip return ");
        return false;
    }
    if (!page.bImageFilterDone) {
        d.SetupImageParameter(page.m_Parameter);
        FilterPageData(d, page, page.m_Parameter);
    }
    const bool isBlank = LooksBlank(d, page);
    if (isBlank) EraseJudgedPage(d);
    if (d.TagSpreadSize != 0) d.DataErase({.back = true});
    return isBlank;
}

// ---- Going on behind a blank side ----

// False: the settings that hold from here on are not those of the sheet that is done.
bool GoToNextSide(Driver& d) {
    const bool hasOwnSettings = d.m_bComesAsScanned;
    SideIsDone(d, d.m_bKor_Front, SideEnd::Blank);
    return hasOwnSettings == d.m_bComesAsScanned;
}

bool IsSideBlank(Driver& d, int procCode) {
    d.RefreshSide();
    FeedSide(d, procCode);
    FindSizeInImage(d);
    const bool asFed = IsCopyAsFed(d);
    BufferSide(d);
    const bool isBlank = !IsSeparator(d, asFed) && WhitePaperSkip(d);
    WriteDriverLog(isBlank ? "WhitePaperSkip return blank page" : "WhitePaperSkip return not blank page");
    return isBlank;
}
} // namespace

bool BlankSkipFunction(Driver& d, int procCode) {
    WriteDriverLog("BlankSkipFunction Start");
    if (d.Side().isJudged) {
        WriteDriverLog("BlankSkipFunction return lpWindow");
        return true;
    }
    bool isSameScan = true;
    EraseOnFailure(d, [&] {
        while (isSameScan && IsSideBlank(d, procCode)) isSameScan = GoToNextSide(d);
    });
    if (!isSameScan) return false;
    d.Side().isJudged = true;
    if (d.IsReSampled()) EraseJudgedPage(d); // it was a copy
    return true;
}
