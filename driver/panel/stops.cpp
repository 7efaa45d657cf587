// Stops and cancels, from the panels and from the driver's end
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"

// A stop key counts at once while sheets are scanned ahead, and before a sheet is fed; else at the next check.
void SDK_DRIVERC::CheckPanelStop(int reason) {
    if (m_pKorPanel && (m_pKorPanel->GetButtons() & PanelStop)) m_bPanelStopPending = true;
    const int status = GetScannerStatus();
    if (status & PanelStart) m_bStartKeyPressed = true;
    if (status & PanelStop) m_bPanelStopPending = true;
    if (!m_bPanelStopPending) return;
    if (m_bScanAheadActive) {
        m_bPanelStopPending = false;
        if (m_bScanCancel) ThrowError(PixError::Cancelled);
        ScanStop(0);
    } else if (reason == PaperQuestion) {
        m_bPanelStopPending = false;
        ThrowError(PixError::NoPage);
    }
}
int SDK_DRIVERC::GetScannerStatus(int) { return 0; }

// The scanner keeps a key until it is read: a stop from behind the end of the last stack is not for the next.
void SDK_DRIVERC::BeginAtPanel() {
    ExchangePanelValue(0);
    if (std::exchange(m_lLastScanError, 0) != 0) m_bStopKeyPending = m_bScanStopRequest = m_bPanelStopPending = false;
}

static void CancelIfEnding(Driver& d, const char* logLine) {
    if (!d.m_bEnding) return;
    WriteDriverLog(logLine);
    d.ScanCancel(0);
}
void SDK_DRIVERC::MeasureAheadonpagescanByScanPageStart() {
    CancelIfEnding(*this, "MeasureAheadonpagescanByScanPageStart PIX_ERR_CANCEL");
}
void SDK_DRIVERC::MeasureAheadonpagescanByScanReadData() {
    CancelIfEnding(*this, "MeasureAheadonpagescanByScanReadData PIX_ERR_CANCEL");
}

void SDK_DRIVERC::ScanCancelCommon() {
    WriteDriverLog("ScanCancelCommon Start");
    try {
        WriteDriverLog("ScanCancelCommon InitializeScanner");
        InitializeScanner();
    } catch (int) {
        WriteDriverLog("ScanCancelCommon InitializeScanner error");
    }
    WriteDriverLog("ScanCancelCommon InitializeVariable");
    InitializeVariable();
    if (m_pKorPanel) {
        WriteDriverLog("ScanCancelCommon m_pKorPanel->SetBatchSep");
        m_pKorPanel->SetBatchSep(0);
        WriteDriverLog("ScanCancelCommon m_pKorPanel->SetState");
        ShowPhase(*this, PanelPhase::Idle);
    }
    WriteDriverLog("ScanCancelCommon End");
}
