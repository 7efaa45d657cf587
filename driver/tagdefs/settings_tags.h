// Units, preferences and the operator panel, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

class OptionUnitC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    bool IsOptionBit3() { return Get(0) & 8; }  // the scanner tells the length of its window: pages may be turned
};

class UserPreferenceC : public TextTag {
public:
    using TextTag::TextTag, TextTag::operator=;
    void OnSettingChanged(); // a setting was changed: no preference is selected any more
};

class PanelModeC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    void ApplyPanelSetting(); // hides the panel on the screen, or shows it
};

class TagPreScanC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
};

struct SettingsTags {
    explicit SettingsTags(Driver& driver);
    LongTag Units;
    OptionUnitC OptionUnit;
    UserPreferenceC UserPreference;
    LongTag UserPreferenceSelected, AddUserPreferenceEnabled, UserPreferenceEnabled, ModeEx, LastError;
    LongTag PanelType;
    PanelModeC PanelMode;
    LongTag PrescanMode;
    TagPreScanC TagPreScan;
};
