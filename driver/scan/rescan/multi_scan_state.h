// How far the windows of both sides have come
#pragma once
#include "driver/scan/geometry/geometry_records.h"

struct SideWindowRecord {
    int lBitsPerSample = 0, lSamplesPerPixel = 0; // of the image that the size was found in
    int lLastWindow = 0, lFirstWindow = 0;
    int lResolution = 0, lHighestResolution = 0;
    bool bBlankSkipDone = false;
};

struct MultiScanState {
    int lFront = 0, lDuplex = 0;
    SideWindowRecord FrontWindows, BackWindows;
    ScanAreaRecord FrontArea, BackArea;
    SideWindowRecord& WindowsOf(bool front) { return front ? FrontWindows : BackWindows; }
    ScanAreaRecord& AreaOf(bool front) { return front ? FrontArea : BackArea; }
    void Reset() { *this = {}; }
};
