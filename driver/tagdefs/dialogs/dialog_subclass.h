// What the window of every dialog of the driver gets at its start: a procedure in front of its own, and its trimmings
#pragma once
#include "platform/windows.h"

class SDK_DRIVERC;

constexpr int GammaCurveControl = 1122; // marks the place of the curve in a dialog that has one

void PrepareDialogWindow(SDK_DRIVERC& driver, HWND window);
LRESULT DialogSubclassProc(HWND window, UINT message, WPARAM w, LPARAM l);
