// Resolution, orientation and scan area, in the order of the registry
#pragma once
#include "driver/tagdefs/inch_tag.h"
#include "driver/tagdefs/pixel_tag.h"
#include "driver/tagdefs/resolution.h"

struct GeometryTags {
    explicit GeometryTags(Driver& driver);
    ResolutionC XResolution, YResolution;
    LongTag ScanOrientation, DataOrientation, PageOrientation, FeedOrientation, TotalOrientation, SnapCoords;
    InchTagC XPositionInch, YPositionInch, ImageWidthInch, ImageLengthInch;
    PixelTagC XPosition, YPosition, ImageWidth, ImageLength;
};
