// Stops and cancels, from the panels and from the driver's end
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"

// A stop counts at once while sheets are scanned ahead, and before a sheet is fed; else at the next check.
void SDK_DRIVERC::CheckPanelStop(int reason) {
    if (m_pKorPanel && (m_pKorPanel->GetButtons() & PanelStop)) m_Keys.NoteStop();
    GetScannerStatus(); // notes the scanner's keys
    if (!m_Keys.IsStopPressed()) return;
    if (m_bScanAheadActive) {
        if (m_bScanCancel) ThrowError(PixError::Cancelled);
        if (!m_bScanStop) ScanStop(0); // the key stays: this may be the last sheet of a scan, but not of its stack
    } else if (reason == PaperQuestion) {
        ThrowError(PixError::NoPage);
    }
}
int SDK_DRIVERC::GetScannerStatus(int) { return 0; }

// A question or a batch begins. The scanner keeps a key until it is read.
void SDK_DRIVERC::BeginAtPanel() {
    ExchangePanelValue(0);
    m_Keys.BeginStack();
    m_bEndsScanAhead = false;
    if (!m_ScannerState.Is(bScan)) m_bScanAheadActive = false; // there is no batch yet that a stop could end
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
