// How crooked light print lies where its dark paper cannot be told from the ground
#pragma once
#include "platform/makers/raster.h"
#include <optional>

namespace platform {

std::optional<double> FindPrintSlope(const Raster& image); // clockwise; none: there is too little print

} // namespace platform
