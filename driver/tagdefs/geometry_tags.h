// Resolution, orientation and scan area, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class ResolutionC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
};

class InchTagC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
};

class PixelTagC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

struct GeometryTags {
    explicit GeometryTags(Driver& driver);
    ResolutionC XResolution, YResolution;
    LongTag ScanOrientation, DataOrientation, PageOrientation, FeedOrientation, TotalOrientation, SnapCoords;
    InchTagC XPositionInch, YPositionInch, ImageWidthInch, ImageLengthInch;
    PixelTagC XPosition, YPosition, ImageWidth, ImageLength;
};
