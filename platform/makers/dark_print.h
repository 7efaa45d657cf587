// Print that is as dark as the ground hides where paper ends
#pragma once
#include "platform/makers/paper_edges.h"
#include "platform/makers/paper_rectangle.h"

namespace platform {

void LookForDarkPrint(const Raster& image, Rectangle& paper); // along the edges, by the light print on it
void WidenOverDarkPrint(const Raster& image, const std::optional<PageArea>& page, Rectangle& paper);

// Is it no paper, but lines of light print on a dark sheet?
bool IsLightPrint(const Raster& image, const Rectangle& paper);

} // namespace platform
