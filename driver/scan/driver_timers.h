// Timers of the driver
#pragma once
#include "driver/scan/timers.h"
#include "platform/windows.h"

struct DriverTimers {
    CTimeoutTimer m_NoPageTimer; // the scan thread's
    CPanelWaitTimer m_ManualFeedPanelWait;
    UINT m_nDriverTimer = 0; // the host's thread's
};
