// Where a sheet lies on its page, though parts of it are as dark as the scanner's ground
#pragma once
#include "platform/makers/paper_edges.h"

namespace platform {

// None: no sheet that is smaller than the page. Light print on a dark side gets so much room.
std::optional<PaperBox> FindSheet(const Raster& page, int room = 0);

} // namespace platform
