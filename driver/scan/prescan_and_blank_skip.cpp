// What comes between the loading of a sheet and its scan
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "sdklib/tag_ids.h"

// A prescan is shown in the window of the operator panel. There is none, so the sheet is scanned at once.
void SDK_DRIVERC::PreScanFunction(int procCode) {
    constexpr int FeederAndFlatbed = FeederBit::Feeder | FeederBit::Flatbed;
    const bool isPlaceOpen = ScanType == ScanTypeC::Automatic && (Feeder & FeederAndFlatbed) == FeederAndFlatbed;
    if (TagPreScan == 0 || (procCode == PaperQuestion && isPlaceOpen)) return;
    TagPreScan = 0;
    WriteDriverLog("PreScanFunction End(Prescan isn't done.)");
}
