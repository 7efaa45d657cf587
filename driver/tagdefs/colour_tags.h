// Colour emphasis, drop-out and colour effects, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

struct ColourTags {
    explicit ColourTags(Driver& driver);
    LongTag ColorEmphasis, ColorEmphasisFront, ColorEmphasisBack, DropOut, DropOutFront, DropOutBack;
    LongTag DropOutFront2, DropOutBack2, ColorEffectTitle, ColorEffect, ColorEffectFront, ColorEffectBack;
    LongTag ColorEffectFront2, ColorEffectBack2, EmbossEnhance, TransparencyType;
};
