// The way of a sheet from the feeder to its scan, and what follows when there is none
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/scan/blank_skip.h"
#include "driver/scan/prescan.h"
#include "driver/scan/rescan/multi_scan.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/rescan_commands.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/sheet_life.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include <cstdlib>

namespace {
// The names are those that readers of logs know. Each value comes from where it is kept.
void LogState(Driver& d) {
    if (!IsDriverLogOn()) return;
    const auto is = [&](ScannerStateFlag flag) { return int(d.m_ScannerState.Is(flag)); };
    const bool isMultiScanDone = d.IsReSampled() && std::abs(d.Window) > 1; // for the side's first window
    WriteDriverLog("ScannerState are");
    WriteDriverLogF("  bScan=%d  bAhead=%d  bPepaerCheck=%d  bFrontBack=%d  bDataReceptionInAhead=%d", is(bScan),
                    d.m_bScanAheadActive.load(), d.m_bPageFed, d.m_bBothSides, d.IsPageBuffered());
    WriteDriverLogF("  bStartParameterSet=%d  bParameterSet=%d  bBatchSepChack=%d  bBatchSepExec=%d",
                    is(bStartParameterSet), is(bParameterSet), d.m_NewJob.IsWanted(), d.m_NewJob.IsHostToBeTold());
    WriteDriverLogF("  bReSamplingScan=%d  bReSamplingParameterSet=%d  bPreScanDoneYes=%d  bMultiScanProcDoneYes=%d",
                    is(bReSamplingScan), is(bReSamplingParameterSet), is(bPreScanDoneYes), isMultiScanDone);
    WriteDriverLogF("  bBlankSkipProcDoneYes=%d  bStartSCSIReadDataSendDoneYes=%d", d.Side().isJudged,
                    is(bScan) && d.m_lImageBytes > 0);
}

// The question for paper starts a scan only where its answer depends on what is on the sheet, or a prescan follows.
bool StartsScan(Driver& d, int procCode) {
    return procCode != PaperQuestion || IsPrescanDue(d, procCode) || SkipsBlankPages(d);
}

// Whether the sheet is re-sampled. If so, the scanner takes it in now.
std::unique_ptr<CFilterParams> JudgePage(Driver& d, int procCode, bool isRepeated) {
    std::unique_ptr<CFilterParams> requests = CollectImageRequests(d);
    if (IsReSamplingOn(d, *requests) && !d.m_ScannerState.Is(bScan) && (isRepeated || StartsScan(d, procCode)))
        StartHeaviestScan(d, *requests);
    return requests;
}

void ReadPageForSize(Driver& d) {
    d.AskForPage();
    SizeNotice(d);
}

// The page is sent again when its size is known.
void FindSizeInCopy(Driver& d) {
    ReScanNotice(d, Notice::Size, true);
    d.RestoreScanArea(d.Window);
    EraseSideInWork(d);
}

// Where the scanner measures a sheet that is copied anyway, the first copy brings the size.
void FindPageSize(Driver& d, int procCode) {
    if (d.GetReSamplingAutoSizeOnly() || d.TagAutoSizeMedthod == SizeMethod::ByImage) { // also without automatic size
        if (procCode == PaperQuestion) return;
        if (!d.IsImageAutoSize()) {
            ReScanNotice(d, Notice::Size);
            d.RestoreScanArea(d.Window);
        } else if (procCode == Continuation || SkipsBlankPages(d)) {
            ReadPageForSize(d);
        }
    } else if (d.TagPreScan != 0) {
        if (IsSizeOpen(d)) FindSizeInCopy(d); // else the buffer may hold the prescan's page by now
    } else if (!d.IsReSampled()) {
        ReadPageForSize(d);
    }
}

// Unless its sheet was taken in before: to be kept, or by the scanner's own feeding
void ScanOrdinaryPage(Driver& d, int procCode) {
    if (d.IsPageBuffered()) return;
    if (d.IsFirstScanSide()) d.FeedPage();
    if (procCode != Continuation || d.m_ScannerState.Is(bParameterSet) || d.m_ScannerState.Is(bScan)) return;
    d.AskForPage();
}

// False: a blank side was the last one of its sheet, and the next sheet is to be judged by other settings.
bool PreparePage(Driver& d, int procCode, std::unique_ptr<CFilterParams> requests) {
    d.RefreshSide();
    ShowPhase(d, PanelPhase::Prescanned);
    FindPageSize(d, procCode);
    PreReadPage(d, procCode);
    d.PreScanFunction(procCode);
    if (SkipsBlankPages(d)) {
        if (!BlankSkipFunction(d, procCode)) return false;
    } else {
        if (procCode == Continuation) ReScanNotice(d, Notice::PatchCode);
        ScanOrdinaryPage(d, procCode);
    }
    if (procCode != Continuation) return true;
    // Behind a blank side another one is in work, and its detectors may want other images.
    if (SkipsBlankPages(d) && d.IsReSampled()) requests = CollectImageRequests(d);
    ReScanDirectionNotice(d);
    MultiScan(d, std::move(requests));
    if (d.IsReSampled() && IsSizeOpen(d)) FindSizeInCopy(d); // the side had been looked at for other things before
    return true;
}

// The code that the host must see is thrown. Where the operator feeds the sheets, an empty feeder is no error: the scan
// waits until the operator wants it to go on.
void ScanErrProc(Driver& d, int error) {
    constexpr int PollInterval = 500;
    const auto isStopped = [&] { return d.m_bScanStop || d.m_Keys.IsStopPressed(); };
    const bool isLimited = d.m_ScannerState.Is(bScan) && d.m_wMaxDocuments != 0;
    SheetIsGone(d);
    // The scanner sends no more of a batch that blank sides have used up, or that the host has ended.
    const bool isUsedUp = error == PixError::WrongState && SkipsBlankPages(d) && isLimited;
    const bool isEnded = d.m_bEndsScanAhead && error == PixError::NoPage;
    if (isUsedUp || isEnded) ThrowError(isStopped() ? PixError::NoPage : PixError::EndOfBatch);
    if (error == PixError::CancelledAtPanel) error = PixError::Cancelled;
    if (error != PixError::NoPage || d.ManualFeedEx == 0 || !d.m_pKorPanel) ThrowError(error);

    d.CheckPanelStop(Continuation);
    int keys = PanelStop;
    if (!isStopped()) {
        if (d.m_NoPageTimer.IsRunning()) {
            WriteDriverLog("m_NoPageTimer.THROW(PIX_ERR_NOPAGE)");
            ThrowError(PixError::NoPage);
        }
        d.ObjectPosition(SheetMove::Eject);
        keys = d.WaitForPaper(PollInterval);
    }
    if (keys & PanelStop) {
        d.m_bScanStop = true; // the host hears of it, however late it comes for its next page
        if (!d.m_NoPageTimer.IsArmed()) {
            WriteDriverLog("m_NoPageTimer.SetTime()");
            d.m_NoPageTimer.SetTime();
        }
        ThrowError(PixError::NoPage);
    }
    if (keys == 0) ThrowError(PixError::EndOfBatch); // the host's next page waits on
    if (d.m_Device.IsNoDevice()) ++d.m_nSimulatedNoPages;
    d.RefreshSide();
    WriteDriverLogF("###########   ScanErrProc     TagBatchPartition  -->>  %d   :   DetectJobSep  -->>  %d",
                    int(d.TagBatchPartition), int(d.DetectJobSep));
}
} // namespace

void SDK_DRIVERC::PageScan(int procCode) {
    constexpr int ForNextSheet = 256;
    WriteDriverLogF("PageScanCommon Start    ->   Proc Code = %d", procCode);
    LogState(*this);
    if (!m_NewJob.IsWanted() && !m_ScannerState.Is(bScan) && (GetScannerStatus(ForNextSheet) & PanelSeparation))
        m_NewJob.Ask(false);

    // Nobody looks at a sheet while the host is still to be told that a new job begins with it.
    bool isReady = false, isRepeated = false;
    while (!isReady && !m_NewJob.IsHostToBeTold()) {
        try {
            CheckSheetLost();
            RefreshSide();
            const int window = Window;
            if (!m_bPageFed && (window == 0 || window == 1) && !isRepeated) FeedPage();
            const bool needsNoCopies = m_ReSampling == ReSampling::Off;
            std::unique_ptr<CFilterParams> requests;
            if (procCode != Continuation || isRepeated || !needsNoCopies)
                requests = JudgePage(*this, procCode, isRepeated);
            m_nSimulatedNoPages = 0;
            isReady = PreparePage(*this, procCode, std::move(requests));
            isRepeated = false;
            WriteDriverLog("PageScanCommon End");
        } catch (int code) {
            ScanErrProc(*this, code);
            isRepeated = true;
        }
    }
}

void SDK_DRIVERC::AskForPage() {
    const bool isReSampled = IsReSampled();
    if (isReSampled) AskForImage(*this);
    const bool isStarted = m_ScannerState.Is(isReSampled ? bReSamplingScan : bScan);
    if (IsPageBuffered()) return;
    if (!m_Device.IsNoDevice() || m_nSimulatedNoPages == 0) FeedPage();
    const bool isAhead = ScanAhead == 1;
    if (isAhead ? isStarted : !IsFirstScanSide()) return;
    if (!m_ScannerState.Is(bParameterSet)) ScanConditionSetup();
    WriteDriverLog(isAhead ? "Scan Ahead ON" : "Scan Ahead OFF");
    isReSampled ? ReScanSCSI_Scan(*this, m_bKor_Front) : ScanSheet(m_bBothSides, m_bKor_Front);
}
