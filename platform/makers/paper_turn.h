// Turns crooked paper upright and cuts it out, in one pass
#pragma once
#include "platform/makers/paper_edges.h"

namespace platform {

// Into the top left corner of the target, which has the source's depth and room for the paper; the rest of it stays.
// 0 is black in both. Corners of the paper that lie outside the source become white, of dark paper black.
void CopyPaperUpright(const Raster& target, const Raster& source, const PaperPlace& paper);

} // namespace platform
