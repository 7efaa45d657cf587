// Samples of 12 bits, two in three bytes, become words. No model sends them.
#include "driver/FilterProcess/steps/steps.h"

// The even samples come first in the line, then the odd ones; the values are not scaled.
static void Unpack12BitSplit(unsigned short* destination, const unsigned char* source, int samples) {
    unsigned short *even = destination, *odd = destination + (samples + 1) / 2;
    for (; samples > 0; samples -= 2, source += 3) {
        *even++ = source[0] | (source[1] & 0xF) << 8;
        if (samples > 1) *odd++ = source[1] >> 4 | source[2] << 4;
    }
}

ImagePtr FLT12BitTo16BitB(ImagePtr image) {
    if (!image || image->GetBps() != 12) return image;
    return NullOnFailure([&] {
        ImagePtr words = NewImageLike(*image, image->GetWidth(), image->GetHeight(), 16);
        for (int y = 0; y < image->GetHeight(); ++y)
            Unpack12BitSplit(reinterpret_cast<unsigned short*>(words->GetPixelAddress(0, y)),
                             image->GetPixelAddress(0, y), image->GetWidth() * image->GetSpp());
        return words;
    });
}
