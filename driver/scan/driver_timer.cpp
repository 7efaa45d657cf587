// While a scan runs, the scanner is asked now and then, so that it does not fall asleep
#include "driver/driver_list.h"
#include "driver/sdk_driver.h"

static void TimerProc(HWND, UINT, UINT timer, DWORD) {
    if (SDK_DRIVERC* const driver = FindDriverByTimerId(timer)) driver->PollTestUnitReady();
}

void SDK_DRIVERC::StartDriverTimer(int milliseconds, bool pollNow) {
    StopDriverTimer();
    if (pollNow) PollTestUnitReady();
    m_nDriverTimer = SetTimer(nullptr, 0, UINT(milliseconds), TimerProc);
}
void SDK_DRIVERC::StopDriverTimer() {
    if (m_nDriverTimer) KillTimer(nullptr, std::exchange(m_nDriverTimer, 0));
}
void SDK_DRIVERC::PollTestUnitReady() {
    if (!m_bDriverStarted || !m_bScanning) return;
    try {
        TestUnitReady();
    } catch (int) { // the scan itself will meet it
    }
}
