// Brightness, contrast, preview and timing, in the order of the registry
#pragma once
#include "driver/tagdefs/address_tag.h"
#include "driver/tagdefs/member_tag.h"

enum : int { BrightnessIsAuto = -3, ContrastIsAuto = 0 }; // the values of Brightness and Contrast for "automatic"

struct BrightnessTags {
    explicit BrightnessTags(Driver& driver);
    LongTag BrightnessAuto, BrightnessManual, Brightness, ContrastAuto, ContrastManual, Contrast;
    RationalTag PreviewResolution;
    LongTag PreviewMode, PreviewSpeed;
    AddressTag PreviewCallback;
    LongTag MoreSettings, ExtendedDialog;
    AddressTag YieldProc;
    LongTag UseOldAffects;
    LongTag Bufsize, MaxTime, Bell, DisableTimer;
};
