#include "driver/panel/scan_panel.h"
#include "driver/log/driver_log.h"
#include "driver/panel/panel_library.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "sdklib/tags/tag_scopes.h"

bool IsScannerOpen(const Driver& driver) { return driver.m_bDriverStarted && driver.m_bDeviceInitialized; }

bool TakesPanelChanges(const Driver& driver) {
    return driver.m_bInPanelPrescan || !(driver.m_dwPanelFlags & (PanelFlag::NoChanges | PanelFlag::NoSettings));
}

// ---- The window ----

void ConnectPanel(Driver& driver) {
    if (!driver.m_pKorPanel) return;
    const auto& device = driver.m_Device;
    const auto [adapter, target, unit] = device.IsNoDevice() ? ScsiAddress() : device.GetScsiAddress();
    driver.m_pKorPanel->UnlockNotificationMessage();
    driver.m_pKorPanel->SetScannerIdentity({adapter, target, unit, driver.IsStiConnection()});
    driver.CreateScanPanel();
    driver.m_pKorPanel->SetPaperWait(false);
}

bool SDK_DRIVERC::CreateScanPanel(PanelPhase phase) {
    if (!m_pKorPanel) return WriteDriverLog("CreateScanPanel skipped"), false;
    if (m_pKorPanel->GetWindowHandle()) return true;
    m_pKorPanel->SendScannerInfo();
    WriteDriverLog("CreateScanPanel");
    m_pKorPanel->CreatePanel(m_szModuleName + ".DLG", phase);
    SendSettingsToPanel(TagId::All);
    if (m_bPanelWasVisible) ShowScanPanel(SW_SHOWNA, true);
    m_pKorPanel->SetPaperWait(false);
    return true;
}

bool SDK_DRIVERC::DestroyScanPanel() {
    if (!m_pKorPanel) return WriteDriverLog("DestroyScanPanel skipped"), false;
    WriteDriverLog("DestroyScanPanel");
    m_pKorPanel->GetLibrary().NotifyOfWindow(PanelNotice::Closing, m_hDialog);
    m_bPanelWasVisible = IsWindowVisible(m_pKorPanel->GetWindowHandle());
    m_pKorPanel->DestroyPanel();
    return true;
}

int TopAwayFromCursor(const RECT& window, POINT cursor, int screenHeight) {
    constexpr int Distance = 64;
    const bool isNear = cursor.x >= window.left - Distance && cursor.x < window.right + Distance &&
                        cursor.y >= window.top - Distance && cursor.y < window.bottom + Distance;
    if (!isNear) return window.top;
    return cursor.y < screenHeight / 2 ? cursor.y + Distance : cursor.y - Distance - (window.bottom - window.top);
}

// A click that was meant for the host's window must not land on the start button.
static void MoveAwayFromCursor(HWND panel) {
    WINDOWPLACEMENT placement{.length = sizeof placement};
    POINT cursor{};
    if (!GetWindowPlacement(panel, &placement) || !GetCursorPos(&cursor)) return;
    const RECT& area = placement.rcNormalPosition;
    WriteDriverLogF("ShowScanPanel: cursor=(%d, %d), panel=(%d, %d)-(%d, %d)", cursor.x, cursor.y, area.left, area.top,
                    area.right, area.bottom);
    const int top = TopAwayFromCursor(area, cursor, GetSystemMetrics(SM_CYSCREEN));
    if (top == area.top) return;
    const BOOL isMoved = SetWindowPos(panel, nullptr, area.left, top, 0, 0, SWP_NOSIZE | SWP_NOZORDER | SWP_NOACTIVATE);
    WriteDriverLogF("ShowScanPanel: movepanel=(%d, %d) return %d", area.left, top, isMoved);
}

int SDK_DRIVERC::ShowScanPanel(int showCommand, bool place) {
    WriteDriverLog("ShowScanPanel");
    if (!m_pKorPanel) return 0;
    const bool appears = showCommand == SW_SHOWNORMAL || showCommand == SW_SHOW || showCommand == SW_SHOWNA;
    if (place && appears && (IsTwainHost() || m_HostAppInfo.bPanelAsTwain))
        MoveAwayFromCursor(m_pKorPanel->GetWindowHandle());
    return m_pKorPanel->Show(showCommand);
}

void ShowPhase(Driver& driver, PanelPhase phase) {
    if (!driver.m_pKorPanel) return;
    driver.m_pKorPanel->SetState(phase, false);
    driver.SendSettingsToPanel(TagId::All, PanelField::Enabled);
}

// ---- Settings ----

// The panel shows the first window of the front.
void SDK_DRIVERC::SendSettingsToPanel(int tagId, unsigned fields) {
    if (!m_pKorPanel || !m_lPanelUpdateEnabled || !IsScannerOpen(*this)) return;
    if (m_dwPanelFlags & (PanelFlag::NoWindow | PanelFlag::NoSettings) && !m_bInPanelPrescan) return;
    if (const int window = Window; window != 0 && window != 1) return;
    if (IsDriverLogOn()) {
        const std::string name = tagId == TagId::All ? "All Tags" : GetTagName(tagId);
        WriteDriverLog("SendSettingsToPanel " + (name.empty() ? FormatText("%08x", tagId) : name));
    }
    m_pKorPanel->_SendSettings(tagId, fields);
}

// What comes while this runs is taken at the next call.
void SDK_DRIVERC::ScanReadPanel() {
    WriteDriverLog("ScanReadPanel Start");
    if (m_bPanelSettingsPending.exchange(false) && m_pKorPanel) m_pKorPanel->ReceiveAll();
    WriteDriverLog("ScanReadPanel End");
}

namespace {
// The value is set once more for the settings that follow it. With all windows selected, that would give the first
// one's value to all.
void SyncTagValueSets(LongTag& tag) {
    tag.ShareValues();
    const Selected window(tag.driver.Window, 1);
    tag.SetLong(0, tag.GetLong(0));
}
} // namespace

void PutSettingToNextPage(Driver& d) {
    const bool isPrescan = d.m_bInPanelPrescan;
    if (!d.m_bScanning && !isPrescan) return;
    WriteDriverLog("PutSettingToNextPage");
    const CCritSecLock lock(d.m_csPanelSettings);
    const ChangesOf operators(d, d.m_pKorPanel->GetChangesMark());
    for (LongTag* tag : std::initializer_list<LongTag*>{
             &d.BrightnessAuto, &d.ContrastAuto, &d.AEAdjustment, &d.TextEnhanceBrightness, &d.FilterAscBrightness,
             &d.BrightnessManual, &d.BrightnessManualFront, &d.BrightnessManualBack, &d.ContrastManual})
        SyncTagValueSets(*tag);
    if (isPrescan) return;
    SyncTagValueSets(d.DocumentPlace);
    SyncTagValueSets(d.ScanningSide);
}
