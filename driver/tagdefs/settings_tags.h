// Units, preferences and the operator panel, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"
#include "driver/tagdefs/user_preference.h"
#include <atomic>

class OptionUnitC : public LongTag { // what the scanner says it has, a bit each
public:
    using LongTag::LongTag, LongTag::operator=;
    bool IsOptionBit3() { return (GetLong(0) & 8) != 0; } // pages may be rotated
};

class PanelModeC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    void ApplyPanelSetting(); // hides the panel on the screen, or shows it

private:
    void FollowStored() override { ApplyPanelSetting(); }
};

class TagPreScanC : public LongTag {
public:
    using LongTag::LongTag, LongTag::operator=;
    int Read(int index) override;

private:
    void WriteOwn(int index, const int& on) override;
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
    std::atomic<int> m_lLastError = 0; // LastError, for all threads
};
