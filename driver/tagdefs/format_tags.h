// The form of the image data, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

enum : int { NoCompression = 1, Group3 = 3, Jpeg = 6, Jbig = 34661 }; // values of Compression

int DitherPattern(Driver& driver); // its place in the list of patterns; 0: none
constexpr int DitherPatternOfScanner = 1;

struct FormatTags {
    explicit FormatTags(Driver& driver);
    LongTag Mode, SamplesPerPixel, BitsPerSample, PhotoMetric, ScanBitsPerPixel, ModeLimit, Compression;
    LongTag Group3Options, KFactor, PlanarConfiguration, FillOrder;
    TextTag Dither;
    LongTag ColorReductMethod, ColorMap;
};
