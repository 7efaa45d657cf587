#include "platform/makers/paper_threshold.h"
#include <algorithm>
#include <new>

namespace platform {

// The methods look at 5 x 5 tiles of 10 x 15 pixels. With less they fall back to a fixed threshold, without a word.
static PixPtr RepeatedToFillTiles(PixPtr page) {
    constexpr int LeastWidth = 50, LeastHeight = 75;
    const int width = pixGetWidth(page.get()), height = pixGetHeight(page.get());
    if (width >= LeastWidth && height >= LeastHeight) return page;
    PixPtr larger = Owned(pixCreate(std::max(width, LeastWidth), std::max(height, LeastHeight), 8));
    for (int y = 0; y < LeastHeight; y += height)
        for (int x = 0; x < LeastWidth; x += width)
            pixRasterop(larger.get(), x, y, width, height, PIX_SRC, page.get(), 0, 0);
    return larger;
}

bool ThresholdOnPaper(const GreyLines& page, unsigned char* bits, int lineBytes,
                      const std::function<PIX*(PIX*)>& method) try {
    if (page.width <= 0 || page.height <= 0) return true;
    const PixPtr grey = RepeatedToFillTiles(ToPix(page.pixels, page.lineBytes, page.width, page.height, 8));
    const PixPtr black = Owned(method(grey.get()));
    PixPtr white = Owned(pixCreate(page.width, page.height, 1));
    pixRasterop(white.get(), 0, 0, page.width, page.height, PIX_NOT(PIX_SRC), black.get(), 0, 0);
    FromPix(std::move(white), bits, lineBytes);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

} // namespace platform
