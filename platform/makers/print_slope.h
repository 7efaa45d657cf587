// How crooked light print lies where its dark paper cannot be told from the ground
#pragma once
#include "platform/makers/raster.h"

namespace platform {

double FindPrintSlope(const Raster& image); // clockwise; 0 when the print shows none

} // namespace platform
