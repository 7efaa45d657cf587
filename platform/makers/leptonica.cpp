#include "platform/makers/leptonica.h"
#include <algorithm>
#include <cstring>
#include <new>

namespace {
// Leptonica would write to stderr on ordinary pages.
[[maybe_unused]] const int SeverityBefore = setMsgSeverity(L_SEVERITY_NONE);

unsigned char* Line(PIX* pix, int y) {
    return reinterpret_cast<unsigned char*>(pixGetData(pix) + static_cast<size_t>(y) * pixGetWpl(pix));
}
size_t UsedBytes(PIX* pix) { return (static_cast<size_t>(pixGetWidth(pix)) * pixGetDepth(pix) + 7) / 8; }
} // namespace

namespace platform {

PixPtr Owned(PIX* result) {
    if (!result) throw std::bad_alloc();
    return PixPtr(result);
}

// Leptonica's lines are words with the first pixel in the top bits: hence the swap.
PixPtr ToPix(const unsigned char* pixels, int lineBytes, int width, int height, int bits) {
    PixPtr pix = Owned(pixCreateNoInit(width, height, bits));
    const size_t whole = sizeof(l_uint32) * pixGetWpl(pix.get());
    const size_t used = std::min<size_t>(UsedBytes(pix.get()), lineBytes);
    for (int y = 0; y < height; ++y, pixels += lineBytes) {
        std::memcpy(Line(pix.get(), y), pixels, used);
        std::memset(Line(pix.get(), y) + used, 0, whole - used);
    }
    pixEndianByteSwap(pix.get());
    pixSetPadBits(pix.get(), 0);
    return pix;
}

void FromPix(PixPtr pix, unsigned char* pixels, int lineBytes) {
    pixSetPadBits(pix.get(), 0);
    pixEndianByteSwap(pix.get());
    const size_t used = std::min<size_t>(UsedBytes(pix.get()), lineBytes);
    for (int y = 0; y < pixGetHeight(pix.get()); ++y, pixels += lineBytes) {
        std::memcpy(pixels, Line(pix.get(), y), used);
        std::memset(pixels + used, 0, lineBytes - used);
    }
}

} // namespace platform
