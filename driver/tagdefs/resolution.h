// The resolution of one axis
#pragma once
#include "driver/tagdefs/member_tag.h"

class ResolutionC : public RationalTag {
public:
    using RationalTag::RationalTag, RationalTag::operator=;
    void UpdateAxisLengths();           // the scanner's limits in inches follow the resolution
};
