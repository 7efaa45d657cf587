// Stop requests from the panels, and small options of the driver
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"
#include "sdklib/setscan_ini.h"
#include <algorithm>

// ---- Stops ----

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
        ScanStop(m_lStepArgument);
    } else if (reason == PaperQuestion) {
        m_bPanelStopPending = false;
        ThrowError(PixError::NoPage);
    }
}
void SDK_DRIVERC::MarkCancelPending(int reason) {
    if (reason != PaperQuestion && m_bScanCancel) m_bPanelStopPending = true;
}
int SDK_DRIVERC::GetScannerStatus(int) { return 0; }

void SDK_DRIVERC::CancelIfEnding(const char* logLine) {
    if (!m_bEnding) return;
    WriteDriverLog(logLine);
    ScanCancel(m_lStepArgument);
}
void SDK_DRIVERC::MeasureAheadonpagescanByScanPageStart() {
    CancelIfEnding("MeasureAheadonpagescanByScanPageStart PIX_ERR_CANCEL");
}
void SDK_DRIVERC::MeasureAheadonpagescanByScanReadData() {
    CancelIfEnding("MeasureAheadonpagescanByScanReadData PIX_ERR_CANCEL");
}

void MeasureAheadonpagescanByEndDriver(Driver& driver) {
    constexpr DWORD LongestWait = 60000;
    if (!driver.m_bScanning) return;
    WriteDriverLog("MeasureAheadonpagescanByEndDriver Start");
    driver.m_qScan.PutBuffer(std::make_unique<SDKMsgErrorC>(PixError::Cancelled));
    WriteDriverLog("MeasureAheadonpagescanByEndDriver WaitForSingleObject");
    WaitForSingleObject(driver.m_hScanThread, LongestWait);
    WriteDriverLog("MeasureAheadonpagescanByEndDriver End");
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

// ---- Options ----

int SDK_DRIVERC::ErrorMessageBox(HWND owner, int code, const char* caption, int style) {
    constexpr int CaptionText = -129;
    const std::string title = caption ? caption : GetString(CaptionText);
    return MessageBoxA(owner ? owner : GetActiveWindow(), GetString(code).c_str(), title.c_str(), UINT(style));
}

int SDK_DRIVERC::GetTextEnhancedMode() { return ReadSetscanNumber(*this, "TextEnhancedMode", m_lTextEnhancedMode); }
int SDK_DRIVERC::GetTextEnhancedBrightness() {
    return std::clamp(ReadSetscanNumber(*this, "TextEnhancedBrightness", m_lTextEnhancedBrightness), 0, 255);
}
int SDK_DRIVERC::GetTextEnhancedContrast() {
    return std::clamp(ReadSetscanNumber(*this, "TextEnhancedContrast", m_lTextEnhancedContrast), 0, m_lContrastMax);
}

bool SDK_DRIVERC::IsAutoBrightness() { return m_AutoExposureRange.supported && BrightnessAuto != 0; }
bool SDK_DRIVERC::IsBrightnessExActive() {
    return GetTextEnhancedMode() == 1 && FilterTextEnhanced != 0 && IsImageKind(ImageKind::BiLevel);
}
