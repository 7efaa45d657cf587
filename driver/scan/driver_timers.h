// Timers of the driver
#pragma once
#include "driver/scan/timers.h"
#include "platform/windows.h"

struct DriverTimers {
    CTimeoutTimer m_NoPageTimer;         // runs behind a stop: an empty feeder is not waited for
    CTimeoutTimer m_ManualFeedPanelWait; // runs behind a prescan: feeding is left to the panel
    UINT m_nDriverTimer = 0;             // the host's thread's
};
