#include "driver/scan/page_state.h"
#include "driver/log/driver_log.h"

void PageState::AllReset(unsigned set, unsigned clear) {
    if (clear == AllScannerFlags) WriteDriverLog("****AllReset State****");
    m_ScannerState.Change(set, clear);
}
