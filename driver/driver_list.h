// All drivers of this process
#pragma once
#include "platform/windows.h"

class SDK_DRIVERC;

SDK_DRIVERC* GetLastDriver(); // null: none
SDK_DRIVERC* FindDriverByTimerId(UINT timer);
long PanelPollProc(SDK_DRIVERC& driver); // PanelStatus bits
