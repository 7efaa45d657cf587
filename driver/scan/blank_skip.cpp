#include "driver/scan/blank_skip.h"
#include "driver/sdk_driver.h"

void PrepareBlankSkip(Driver& d, int procCode) {
    if (d.IsPageBuffered()) return;
    if (d.m_bKor_Front) d.FeedPage();
    if (procCode != Continuation || d.m_ScannerState.Is(bParameterSet) || d.m_ScannerState.Is(bScan)) return;
    d.SetScanAhead();
    d.m_lPreScanLatch = 0;
}
