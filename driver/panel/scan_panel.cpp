// The scan panel on the screen: without the panel library there is none, and nothing is shown or taken over
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

bool SDK_DRIVERC::CreateScanPanel(int) {
    WriteDriverLog("CreateScanPanel skipped");
    return false;
}
bool SDK_DRIVERC::DestroyScanPanel() {
    WriteDriverLog("DestroyScanPanel skipped");
    return false;
}
int SDK_DRIVERC::ShowScanPanel(int, bool) { return 0; }
void SDK_DRIVERC::SendSettingsToPanel(int, int) {}
// There is no start button to wait for: the answer is that of the stop button.
int SDK_DRIVERC::WaitOnPanel(int) {
    m_ScannerSeparation.Clear();
    m_bScanCancel = m_bScanStop = false;
    return PanelStop;
}

// A value that is set during a scan counts for the thread that set it; here it is made to count for all.
void SDK_DRIVERC::SyncTagValueSets(SDKTagBaseC& tag) { tag.ShareValues(); }
