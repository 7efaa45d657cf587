// A batch of sheets from its start to its end, and what a cancel by the host does to it
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/scan/batch_separation.h"
#include "driver/scan/queue_traffic.h"
#include "driver/scan/sheet_life.h"
#include "driver/scsi/command_statistics.h"
#include "driver/scsi/scsi_request.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/tags/tag_scopes.h"

namespace {
// The next batch counts its commands anew.
CCommandStatistics TakeStatistics() {
    const CCritSecLock lock(GetCommandLock());
    const CCommandStatistics counted = CCommandStatistics::Get();
    CCommandStatistics::Get().Clear();
    return counted;
}
} // namespace

// ---- Start ----

void SDK_DRIVERC::ScanBatchStart(int flags) {
    WriteDriverLog("ScanBatchStart Start");
    m_lLastScanError = 0;
    RunStep(&SDK_DRIVERC::StartBatch, flags);
    WriteDriverLog("ScanBatchStart END");
}

void SDK_DRIVERC::StartBatch(int) {
    CreateScanPanel(PanelPhase::Prescanned); // first: TagPreScan reads 0 without it
    DataEraseIfChanged();
    m_bScanTypeLocked = false;
    TakeStatistics();

    m_lBatchStartTime = GetTickCount();
    BeginAtPanel();

    CheckElapsedTime();
    TakeSettings();
    // The page limit counts images, the page loop sides: it must not ask for more sheets than the scanner's batch has.
    if (ScanAhead == 1 && m_lScanAheadPagesLeft > 0 && HasMultipleWindows())
        m_iNumberOfPages =
            ImageCountToPageCount(m_lScanAheadPagesLeft, m_bDuplexScanType) * (m_bDuplexScanType ? 2 : 1);
    LogWindowGeometry("ScanBatch Start");
    if (m_pKorPanel && ManualFeedEx != 0 && PanelMode != 0) ShowScanPanel(SW_SHOWNA, false);
    PageScan(BatchStart);
}

// A stop ends the stack before its next sheet, but one that is loaded already is still scanned. A host that comes back
// after MaxTime has left the stack long ago.
void SDK_DRIVERC::CheckElapsedTime() {
    constexpr unsigned Tenth = 100;
    if (m_bPageFed || IsPageBuffered() || IsSideWaiting(*this) || !m_Keys.TakeStop()) return;
    if ((GetTickCount() - m_lLastPageTime) / Tenth <= static_cast<unsigned>(int(MaxTime))) ThrowError(PixError::NoPage);
}

// ---- End ----

void SDK_DRIVERC::FinishBatch(int flags) {
    LogWindowGeometry("ScanBatchFinish START");
    WriteDriverLogF("ScanBatchFinish Start Time = %d", int(GetTickCount()));
    EraseLostPages();
    const bool isFeederEmpty = m_lLastScanError == PixError::NoPage && !m_ScannerState.Is(bScan);
    const bool hasFailed = m_bScanCancel || (m_lLastScanError != 0 && !isFeederEmpty);

    m_lpBatchScanSize.clear();
    if (!hasFailed && IsAheadOfItsSheet(*this) && !m_bScanAheadActive) {
        WriteDriverLog("ScanBatchFinish End (m_bReSamplingNotErase is true)");
        return;
    }
    // Whatever fails from here on, the host gets its settings back.
    const auto tryTo = [](const char* name, auto step) {
        try {
            step();
        } catch (int code) {
            WriteDriverLogF("%s throw %d and ScanBatchFinish catch it", name, code);
        }
    };
    if (m_pKorPanel) m_pKorPanel->SetBatchSep(0);
    // The side that is next in a batch is that of a sheet which nobody has asked for.
    if (hasFailed || m_bBatchMode || !IsSideWaiting(*this)) tryTo("InitializeScanner", [this] { InitializeScanner(); });
    ShowPhase(*this, PanelPhase::Idle);
    if (m_lLastScanError == PixError::NoPage) tryTo("GetReadPanel", [this] { GetReadPanel(); }); // for its keys
    WriteDriverLog("m_NoPageTimer.ClearTimer()");
    m_NoPageTimer.Stop();
    WriteDriverLog("m_ManualFeedPanelWait.ClearTimer()");
    m_ManualFeedPanelWait.Stop();
    SDKDriverBaseC::ScanBatchFinish(flags);
    WriteDriverLogF("ScanBatchFinish End Time = %d", int(GetTickCount()));
    LogWindowGeometry("ScanBatchFinish END");
    if (std::exchange(m_bOwnJobSepTold, false)) PutTags(*this, {{TagId::DetectJobSep, int(DetectJobSep)}});
}

void SDK_DRIVERC::ScanBatchFinish(int flags) {
    WriteDriverLog("ScanBatchFinish Start");
    {
        const ScopedValue finishing(m_bScanBatchFinish, true);
        const std::lock_guard lock(m_csScanStop);
        FinishBatch(flags);
    }
    TakeStatistics().Report(GetActiveWindow()); // waits for the user, so no lock may be held
    WriteDriverLog("ScanBatchFinish End");
}

// ---- Cancel ----

void SDK_DRIVERC::ScanCancel(int flags) {
    WriteDriverLog("ScanCancel Start");
    SDKDriverBaseC::ScanCancel(flags);
    ScanCancelCommon();
    WriteDriverLog("ScanCancel End");
    ThrowError(PixError::Cancelled);
}

// No thread of the scan is left that could be at work on them.
void SDK_DRIVERC::GiveUpSheets() {
    m_Keys.EndStack();
    m_NewJob = {}; // it was for the pages that are gone
    SheetIsGone(*this);
    try {
        if (m_bDriverStarted) InitializeScanner();
    } catch (...) { // whatever asks the scanner next learns why
    }
}

void SDK_DRIVERC::SetScanCancel() {
    WriteDriverLog("Set ScanCancel Start");
    SDKDriverBaseC::SetScanCancel();
    WriteDriverLog("Set ScanCancel End");
}
