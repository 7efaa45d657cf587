// What the window of every dialog of the driver gets at its start: a procedure in front of its own, and its trimmings
#pragma once
#include "platform/windows.h"

class SDK_DRIVERC;

void PrepareDialogWindow(SDK_DRIVERC& driver, HWND window);
LRESULT DialogSubclassProc(HWND window, UINT message, WPARAM w, LPARAM l);
