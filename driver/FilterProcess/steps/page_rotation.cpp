// The quarter turn of a page: clockwise for the front, the other way for the back. No model offers it.
#include "driver/FilterProcess/steps/steps.h"
#include "KorClassLib/round_up.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

namespace {
// Columns become lines. The destination has room for those of the source's last, partly used byte.
void TransposeBits(CImageInfo& destination, const CImageInfo& source) {
    for (int y = 0; y < source.GetHeight(); y += 8)
        for (int x = 0; x < source.GetWidth(); x += 8) {
            unsigned char block[8] = {};
            for (int line = 0; line < std::min(8, source.GetHeight() - y); ++line) {
                const int pixels = *source.GetPixelAddress(x, y + line);
                for (int column = 0; column < 8; ++column) block[column] |= (pixels << column & 0x80) >> line;
            }
            for (int column = 0; column < 8; ++column) *destination.GetPixelAddress(y, x + column) = block[column];
        }
}

void TransposeBytes(CImageInfo& destination, const CImageInfo& source) {
    for (int x = 0; x < source.GetWidth(); ++x) {
        unsigned char* const line = destination.GetPixelAddress(0, x);
        for (int y = 0; y < source.GetHeight(); ++y) line[y] = source.GetBuffer()[y * source.Sync() + x];
    }
}

// The source may be left mirrored.
void RotateImage(CImageInfo& destination, CImageInfo& source, bool clockwise) {
    if (source.GetBps() != 1 && source.GetBps() != 8) ThrowError(PixError::Software);
    if (!clockwise) source.Mirror();
    source.GetBps() == 1 ? TransposeBits(destination, source) : TransposeBytes(destination, source);
    if (clockwise) destination.Mirror();
}
} // namespace

ImagePtr FLTRotate90(ImagePtr image, FilterParameter& parameter, FilterContext&, int) {
    if (!image || !parameter.Is(FilterState::PageRotation)) return image;
    if (image->GetSpp() != 1) ThrowError(PixError::Software);
    ImagePtr turned = NewImageLike(*image, image->GetHeight(), RoundUp(image->GetWidth(), 8));
    RotateImage(*turned, *image, parameter.IsFrontSide());
    turned->SetHeight(image->GetWidth());
    return turned;
}
