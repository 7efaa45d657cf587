// The prescan: the operator sees a sheet that the scanner keeps, and finds its brightness before the host gets it
#include "driver/log/driver_log.h"
#include "driver/panel/scan_panel.h"
#include "driver/sdk_driver.h"
#include "sdklib/tag_ids.h"

// The viewer needs a sheet that the scanner keeps. None is kept, so the sheet is scanned at once.
void SDK_DRIVERC::PreScanFunction(int procCode) {
    constexpr int FeederAndFlatbed = FeederBit::Feeder | FeederBit::Flatbed;
    const bool isPlaceOpen = ScanType == ScanTypeC::Automatic && (Feeder & FeederAndFlatbed) == FeederAndFlatbed;
    if (TagPreScan == 0 || (procCode == PaperQuestion && isPlaceOpen)) return;
    TagPreScan = 0;
    WriteDriverLog("PreScanFunction End(Prescan isn't done.)");
}

void SDK_DRIVERC::Prescan() {}

int SDK_DRIVERC::CheckPrescanStop(int& status) {
    if (!m_bScanCancel && !IsScanGivenUp(*this)) return 0;
    status = PanelStop;
    return PixError::Cancelled;
}
