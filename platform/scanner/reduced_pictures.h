// The pictures of one sheet as a scan below their resolution sees them: each pixel is the average of those below it,
// so that thin lines do not vanish.
#pragma once
#include <array>
#include <cstddef>
#include <memory>

#include "platform/scanner/sheets.h"

namespace platform {

class ReducedPictures {
public:
    // The picture itself unless it is clearly finer than the scan.
    std::shared_ptr<const Bitmap> Get(const Sheet& sheet, Side side, int xResolution, int yResolution);

private:
    std::array<std::shared_ptr<const Bitmap>, 2> m_Latest; // the next read of a side mostly has the same resolution
};

} // namespace platform
