// The steps that the page loop calls for each page, and the host's question for paper
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/queue_traffic.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/sheet_life.h"
#include "driver/scan/whole_page.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>
#include <exception>

namespace {
class ThreadLogName {
public:
    explicit ThreadLogName(const char* name) { SetThreadLogName(name); }
    ThreadLogName(const ThreadLogName&) = delete;
    ~ThreadLogName() { ClearThreadLogName(); }
};

// Without a scanner, keys stand for what can happen to its paper.
bool IsHeld(int key) { return GetAsyncKeyState(key) < 0; }
} // namespace

// ---- The scan thread ----

void SDK_DRIVERC::ScanPages(int pages, int flags) {
    const ThreadLogName name("SCAN    ");
    WriteDriverLog("ScanPages Start");
    TestUnitReady(); // takes the news of a reset off the first command that matters
    LoadEndorserCounters();
    const ScopedValue running(m_bInScanPages, true);
    m_bSidesShareSettings = IsFrontBackSameSetting();
    const int place = DocumentPlace;
    std::exception_ptr error;
    try {
        SDKDriverBaseC::ScanPages(pages, flags);
    } catch (...) {
        if (CaughtError() != 0) m_Keys.EndStack();
        error = std::current_exception();
    }
    DocumentPlace = place;
    SaveEndorserCounters();
    if (error) std::rethrow_exception(error);
    WriteDriverLog("ScanPages Finish");
}

// ---- Is there paper? ----

bool SDK_DRIVERC::ScanPageLoaded(int flags) {
    CreateScanPanel(); // without it TagPreScan reads 0, and its return would count as a change that costs the sheet
    const ScopedValue asking(m_bInScanPageLoaded, true);
    m_bScanStop = false;                                        // it was for the last scan
    const Selected first(Window, m_bWindowsSwitchable ? 1 : 0); // as the page loop begins
    m_bSidesShareSettings = IsFrontBackSameSetting();
    DataEraseIfChanged();
    bool isLoaded = false;
    std::exception_ptr error;
    m_bScanTypeLocked = true; // whatever is changed while the sheet is looked at, in a prescan's viewer for one
    try {
        if (EraseLostPages()) CheckSheetLost();
        TestUnitReady();
        LoadEndorserCounters();
        BeginAtPanel();
        isLoaded = ScanPageLoadedProc(flags);
    } catch (...) {
        const int code = CaughtError();
        const bool hasFailed = code != PixError::NoPage && code != PixError::EndOfBatch;
        if (hasFailed && (IsSideWaiting(*this) || (m_bPageFed && m_nSheetLostBy != 0)))
            AbandonLoadedPage();                             // as after any failed scan
        if (code != PixError::EndOfBatch) m_Keys.EndStack(); // else the question goes on
        error = std::current_exception();
    }
    m_bScanTypeLocked = isLoaded; // from here on only for a sheet that waits
    SaveEndorserCounters();
    if (error) std::rethrow_exception(error);
    return isLoaded;
}

bool SDK_DRIVERC::ScanPageLoadedProc(int flags) {
    WriteDriverLogF("ScanPageLoaded START %d", flags);
    LogWindowGeometry("ScanPageLoaded START");
    if (ManualFeedEx != PanelFeeding && DocumentPlace == FlatbedPlace) ThrowError(PixError::NoPage);

    CheckElapsedTime();
    TakeSettings();
    if (m_pKorPanel && ManualFeedEx != 0 && PanelMode != 0) ShowScanPanel(SW_SHOWNA, false);
    try {
        PageScan(PaperQuestion);
        if (m_Device.IsNoDevice() && IsHeld(VK_SHIFT)) ThrowError(PixError::NoPage);
    } catch (...) {
        const int code = CaughtError();
        WriteDriverLogF("ScanPageLoaded throw %d", code);
        AbandonLoadedPage();
        throw;
    }
    LogWindowGeometry("ScanPageLoaded END");
    WriteDriverLog("ScanPageLoaded END");
    return true;
}

void SDK_DRIVERC::AbandonLoadedPage() {
    if (m_pKorPanel) m_pKorPanel->SetBatchSep(0);
    ShowPhase(*this, PanelPhase::Idle);
    try {
        InitializeScanner();
    } catch (int) { // the host learns why there is no page, not what came after it
    }
    m_lpBatchScanSize.clear();
}

// ---- The start of a page ----

// The steps that clean up behind a page ask for its error.
void SDK_DRIVERC::RunStep(void (SDK_DRIVERC::*step)(int), int flags) {
    try {
        if (EraseLostPages()) CheckSheetLost();
        (this->*step)(flags);
    } catch (...) {
        constexpr int NoFailures[] = {PixError::BatchSeparation, PixError::EndOfZone, PixError::EndOfBatch};
        const int code = CaughtError();
        if (std::ranges::count(NoFailures, code) == 0) m_lLastScanError = code;
        throw;
    }
}

void SDK_DRIVERC::ScanPageStart(int flags) { RunStep(&SDK_DRIVERC::ScanPageStartProc, flags); }

static void OpenScanPanel(Driver& d) {
    d.LogWindowGeometry("PreScanPageStart START");
    WriteDriverLog("PreScanPageStart START");
    d.LogWindowGeometry("CreateScanPanel START");
    d.CreateScanPanel();
    d.LogWindowGeometry("CreateScanPanel END");
    d.LogWindowGeometry("ScanPageStart Set END");
    WriteDriverLog("PreScanPageStart END");
    d.LogWindowGeometry("PreScanPageStart END");
}

// The page of this window is a separator.
static void TellNewJob(Driver& d) {
    d.m_bScanAheadActive = d.ScanAhead == 1;
    WriteDriverLogF("HandleBatchSep No. %d", int(d.DetectJobSep));
    d.m_NewJob.TellHost(d.m_nWindow == d.WindowCountFront);
    WriteDriverLog("HandleBatchSep() Issue");
    WriteDriverLog("ScanPageStart END");
}

void SDK_DRIVERC::ScanPageStartProc(int) {
    m_nWindow = Window;
    m_lLastScanError = 0;
    WriteDriverLogF("ScanPageStart START  Window=%d", m_nWindow);
    LogWindowGeometry("ScanPageStart START");
    if (IsDriverLogOn()) {
        WriteDriverLogF("ScanPageStart ------>>>>>> m_lPagesScanned = %d : m_iNumberOfPages = %d : m_dwPagesToScan = "
                        "%d : m_bContinuePage = %d",
                        m_lPagesScanned, m_iNumberOfPages, m_dwPagesToScan, m_bContinuePage);
        WriteDriverLogF("m_bFront = %d, Brightness = %d, Contrast = %d", m_bFront, int(Brightness), int(Contrast));
    }
    if (m_bScanCancel) ThrowError(PixError::Cancelled);

    OpenScanPanel(*this);
    m_NewJob.BeginPage();
    MeasureAheadonpagescanByScanPageStart();
    WriteDriverLog("ScanPageStart  StopCheck");
    CheckPanelStop(Continuation);
    if (m_Patch.TakesPlaceOfPage()) return;
    PageScan(Continuation); // the operator may ask for a new job meanwhile
    if (m_NewJob.IsHostToBeTold()) return TellNewJob(*this);
    if (m_Patch.TakesPlaceOfPage()) return;

    WriteDriverLog("ScanPageStart  ScanPageInitialize");
    const CPageImageBuffer& page = GetPageImageBuffer();
    if (!page.bImageFilterDone || page.bProcessAgain) {
        WriteDriverLog("ScanPageStart INTERNAL_TAG_PROCESS_THIS_PAGE  <-- 1");
        PutTags(*this, {{TagId::ProcessThisPage, 1}});
    }
    LogWindowGeometry("ScanPageStart END");
    BeginImage(*this);
    if (m_Device.IsNoDevice()) {
        if (IsHeld(VK_SHIFT)) ThrowError(PixError::NoPage);
        if (IsHeld(VK_MENU)) ThrowError(PixError::Jam);
    }
    ReScanPage(*this);
    WriteDriverLog("ScanPageStart END");
}

void SDK_DRIVERC::ScanForwardTags(int flags) { RunStep(&SDK_DRIVERC::ScanForwardTagsProc, flags); }

// ---- The end of a page ----

void SDK_DRIVERC::ScanPageFinish(int flags) {
    try {
        FinishPage(flags);
    } catch (...) {
        m_lLastScanError = CaughtError(); // the end of the batch must not count on a side that is still kept
        throw;
    }
}

void SDK_DRIVERC::FinishPage(int flags) {
    WriteDriverLog("ScanPageFinish Start");
    LogWindowGeometry("ScanPageFinish START");
    if (m_NewJob.IsSeparator()) {
        if (IsNotTwain()) Window = m_nWindow == WindowCountFront ? 1 : m_nWindow + 1;
        SDKDriverBaseC::ScanPageFinish(flags);
        WriteDriverLog("ScanPageFinish End (m_NewFile is newfile_nextpage)");
        return;
    }
    if (!m_bScanAheadActive) {
        try {
            CheckPanelStop(BatchSeparation);
        } catch (int) { // the page is complete all the same
        }
    }
    const int fewestLeft = IsSheetUnfinished() ? 1 : 0; // to the scanner, 0 means no limit
    if (m_lScanAheadPagesLeft > fewestLeft) --m_lScanAheadPagesLeft;
    m_lBatchStartTime = 0;
    if (m_lLastScanError == 0 && m_ScannerState.Is(bScan)) PutPageProcessingTags();
    m_bEndorserStringBuilt = false;
    SDKDriverBaseC::ScanPageFinish(flags);
    LogWindowGeometry("ScanPageFinish End");
    WriteDriverLog("ScanPageFinish End");
}

// Without scan ahead the rest of a sheet waits for the next scan. With it, the end of the batch ejects the sheet.
bool SDK_DRIVERC::IsSheetUnfinished() {
    return m_bScanAheadActive && (IsBetweenSides(*this) || IsAheadOfItsSheet(*this));
}

void SDK_DRIVERC::ScanPageToAppFinish(int) {
    WriteDriverLog("ScanPageToAppFinish");
    m_lLastPageTime = GetTickCount();
}

// ---- Stop ----

void SDK_DRIVERC::ScanStop(int flags) {
    WriteDriverLog("ScanStop Start");
    SDKDriverBaseC::ScanStop(flags);
    SetScanStop();
    if (m_bScanAheadActive) {
        StopBatch();
        m_bScanStop = true;
    }
    WriteDriverLog("ScanStop End");
}

void SDK_DRIVERC::SetScanStop() {
    WriteDriverLog("Set SetScanStop Start");
    const std::unique_lock lock(m_csScanStop, std::try_to_lock); // the end of a batch may wait for this thread's panel
    if (!lock || m_bScanBatchFinish) return WriteDriverLog("Set SetScanStop is skipped because m_bScanBatchFinish");
    SDKDriverBaseC::SetScanStop();
    WriteDriverLogF("m_bScanning = %s", m_bScanning ? "true" : "false");
    if (m_bScanning && m_bScanAheadActive) StopBatch();
    WriteDriverLog("Set SetScanStop End");
}

void SDK_DRIVERC::EndScanAhead() {
    const std::unique_lock lock(m_csScanStop, std::try_to_lock);
    if (!lock || m_bScanBatchFinish || !m_bScanning) return;
    m_bEndsScanAhead = true;
    StopBatch();
}
