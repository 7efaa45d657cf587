// Noise, edges, exposure and text enhancement, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class TextEnhanceBrightnessC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    int GetSignedLevel(); // 50 for the lowest brightness, -50 for the highest
};

struct FilterTags {
    explicit FilterTags(Driver& driver);
    LongTag TagGomiErase, TagNotchErase, MedianFilter, Deskew, DeskewCompatible, CropDetect, CropMethod;
    LongTag EdgeEmphasis, EdgeEmphasisIntensity, EdgeEmphasisEx, AEAdjustment, BrightnessEx, FilterTextEnhanced;
    LongTag FilterTextEnhancedMode, FilterEnhancedColor, FilterEnhancedColorInternal, FilterIncreaseThinLine;
    TextEnhanceBrightnessC TextEnhanceBrightness;
    LongTag FilterAsc, FilterAscBrightness;
};
