// One value of the scan area in pixels: a view of the same value in inches
#pragma once
#include "driver/tagdefs/member_tag.h"

class PixelTagC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    long GetPixels(int index);                  // on the paper that lies in the scanner
    void SetPixels(int index, long pixels);
};
