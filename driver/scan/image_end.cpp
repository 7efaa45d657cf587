#include "driver/scan/image_end.h"
#include "driver/FilterProcess/jpeg_markers.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

// Each image begins with a transfer of its own. No JPEG stream has its first marker again, and behind the last sheet
// there is no paper.
bool BeginsNextImage(const WindowFormat& image, int code, ConstBytes transfer) {
    constexpr unsigned char Start[] = {JpegCode::Mark, JpegCode::SOI};
    const ConstBytes start = transfer.first(std::min(transfer.size(), sizeof Start));
    return code == PixError::NoPage || (image.isJpeg && std::ranges::equal(start, Start));
}

bool HoldsNextImage(int lines, int wanted, int resolution) {
    constexpr int ShortestPage = 64;
    return lines - wanted >= std::max(std::min(wanted / 2, resolution), ShortestPage);
}
bool HoldsNextImage(const WindowFormat& image, int lines) {
    return !image.isJpeg && image.lines > 0 && HoldsNextImage(lines, image.lines, image.resolution);
}
