#include "driver/scan/scanner_state.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

void SDK_DRIVERC::AllReset(unsigned set, unsigned clear) {
    if (clear == AllScannerFlags) WriteDriverLog("****AllReset State****");
    m_ScannerState.Change(set, clear);
}
