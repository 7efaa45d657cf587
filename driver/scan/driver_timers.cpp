#include "driver/scan/driver_timers.h"
#include "driver/driver_list.h"
#include "driver/sdk_driver.h"

static void PollTestUnitReady(Driver& driver) {
    if (!driver.m_bDriverStarted || !driver.m_bScanning) return;
    try {
        driver.TestUnitReady();
    } catch (int) { // the scan itself will meet it
    }
}
static void TimerProc(HWND, UINT, UINT timer, DWORD) {
    if (Driver* const driver = FindDriverByTimerId(timer)) PollTestUnitReady(*driver);
}

void StartDriverTimer(Driver& driver, int milliseconds, bool pollNow) {
    StopDriverTimer(driver);
    if (pollNow) PollTestUnitReady(driver);
    driver.m_nDriverTimer = SetTimer(nullptr, 0, UINT(milliseconds), TimerProc);
}
void StopDriverTimer(Driver& driver) {
    if (driver.m_nDriverTimer) KillTimer(nullptr, std::exchange(driver.m_nDriverTimer, 0));
}
