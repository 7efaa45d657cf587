#include "tests/driver/detection/reading_host.h"
#include "tests/driver/filters/jpeg_streams.h"

bool IsDarkAt(const host::Page& page, double x, double y) {
    const size_t column = size_t(x * page.xResolution / 25.4), line = size_t(y * page.yResolution / 25.4);
    if (page.IsJpeg()) {
        const platform::Bitmap picture = DecodedPicture(page.data);
        EXPECT_EQ(picture.width, page.width);
        return picture.pixels.at((line * picture.width + column) * picture.samples) < 128;
    }
    const size_t bit = column * page.samples * page.bits;
    const bool isHigh = page.data.at(line * page.LineBytes() + bit / 8) & 0x80 >> bit % 8;
    return isHigh == (page.photometric == 0);
}
