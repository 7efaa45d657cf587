// Brightness, contrast, preview and timing, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

struct BrightnessTags {
    explicit BrightnessTags(Driver& driver);
    LongTag BrightnessAuto, BrightnessManual, Brightness, ContrastAuto, ContrastManual, Contrast;
    RationalTag PreviewResolution;
    LongTag PreviewMode, PreviewSpeed, PreviewCallback, MoreSettings, ExtendedDialog, YieldProc, UseOldAffects;
    LongTag Bufsize, MaxTime, Bell, DisableTimer;
};
