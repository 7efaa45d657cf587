// The timers of a driver, and the questions that keep its scanner awake
#pragma once
#include "driver/scan/timeout_timer.h"
#include "platform/windows.h"

class SDK_DRIVERC;

struct DriverTimers {
    CTimeoutTimer m_NoPageTimer;         // runs behind a stop: an empty feeder is not waited for
    CTimeoutTimer m_ManualFeedPanelWait; // runs behind a prescan: feeding is left to the panel
    UINT m_nDriverTimer = 0;             // of the host's thread; 0: it does not run
};

// While a scan runs, the scanner is asked whenever the time is over.
void StartDriverTimer(SDK_DRIVERC& driver, int milliseconds, bool pollNow = false); // in place of the one that runs
void StopDriverTimer(SDK_DRIVERC& driver);
