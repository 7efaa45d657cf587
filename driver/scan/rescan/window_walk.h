// A walk through the windows of a kept sheet. Scans leave that to the page loop: these forget the size that was found.
#pragma once
#include "driver/sides.h"

class SDK_DRIVERC;

struct WindowWalk { // how far it has come
    bool isFront = false, hasBothSides = false;
    Sides<int> lastWindow;
};

void PrepareMultiScan(SDK_DRIVERC& driver);     // notes the windows of both sides
void ResetMultiScanWindow(SDK_DRIVERC& driver); // selects the first window of the next side
void NextMultiScanWindow(SDK_DRIVERC& driver);
