// Between the driver's lines of bytes and Leptonica's images. With 1 bit a set bit is black there; with 8, 0 is.
#pragma once
#include <leptonica/allheaders.h>
#include <memory>

namespace platform {

struct PixDeleter {
    void operator()(PIX* pix) const { pixDestroy(&pix); }
};
using PixPtr = std::unique_ptr<PIX, PixDeleter>;

PixPtr Owned(PIX* result); // of any call of Leptonica; it tells failure by null, which becomes std::bad_alloc

// A copy of lines of 1 or 8 bits a pixel; the caller's bytes are only read.
PixPtr ToPix(const unsigned char* pixels, int lineBytes, int width, int height, int bits);
// Back into the caller's bytes. The bits behind a line's last pixel become 0.
void FromPix(PixPtr pix, unsigned char* pixels, int lineBytes);

} // namespace platform
