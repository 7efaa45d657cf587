// Patch codes, counters, JPEG and what the host program needs, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class ScannerCounterC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

class TwainBatchsepDlgC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

class WindowIndexedTagsC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

class DisableTagsC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    bool IsTagEnabled(long mask);       // false: a dialog is open, and the host has switched off what the mask names
};

struct HostTags {
    explicit HostTags(Driver& driver);
    LongTag PatchcodeEnable, PatchOrientation, DetectPatchType, StartButtonColor;
    TextTag PanelStatusText;
    LongTag BrightnessManualFront, BrightnessAutoFront, BrightnessFront, BrightnessBackEnabled;
    LongTag BrightnessManualBack, BrightnessAutoBack, BrightnessBack, ContrastAutoUser, ContrastManualUser;
    LongTag ContrastUser;
    ScannerCounterC ScannerPanelCounter, ScannerTotalCounter;
    LongTag JpegCompressionFactor, TwainJpegQuality;
    TwainBatchsepDlgC TwainBatchsepDlg;
    RationalTag TwainBrightness;
    LongTag TwainMultistream, TwainYieldProc;
    WindowIndexedTagsC WindowIndexedTags;
    DisableTagsC DisableTags;
};
