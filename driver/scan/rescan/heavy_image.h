// The settings that one scan needs so that it can serve several windows
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include <optional>

class SDK_DRIVERC;

struct HEAVYIMAGEINFO {
    std::optional<AreaPixels> Area; // at the resolutions here
    int lBps = 0, lSpp = 0, lXResolution = 0, lYResolution = 0;
    std::optional<int> Dither, DropOutFront, DropOutBack, ColorEmphasisFront, ColorEmphasisBack;
};
HEAVYIMAGEINFO GetHeavistImageMulti(SDK_DRIVERC& driver); // of all windows
void DumpHeavyImageInfo(const HEAVYIMAGEINFO& info);      // into the log
