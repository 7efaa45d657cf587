// The scan panel on the screen: without the panel library there is none, and nothing is shown or taken over
#include "driver/panel/scan_panel.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"

bool SDK_DRIVERC::CreateScanPanel(PanelPhase) {
    WriteDriverLog("CreateScanPanel skipped");
    return false;
}
bool SDK_DRIVERC::DestroyScanPanel() {
    WriteDriverLog("DestroyScanPanel skipped");
    return false;
}
int SDK_DRIVERC::ShowScanPanel(int, bool) { return 0; }
void SDK_DRIVERC::SendSettingsToPanel(int, unsigned) {}
// There is no start button to wait for: the answer is that of the stop button.
int SDK_DRIVERC::WaitOnPanel(int) {
    m_ScannerSeparation.Clear();
    m_bScanCancel = m_bScanStop = false;
    return PanelStop;
}

void ShowPhase(Driver& driver, PanelPhase phase) {
    if (!driver.m_pKorPanel) return;
    driver.m_pKorPanel->SetState(phase, false);
    driver.SendSettingsToPanel(TagId::All, PanelField::Enabled);
}
