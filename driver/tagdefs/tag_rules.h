// Rules that several groups of settings share
#pragma once
#include "driver/tagdefs/member_tag.h"

// Enable rules that look at another setting: .enabled = IsOn<&Driver::EndorserEnable>
template <auto setting> bool IsOn(Driver& driver) { return (driver.*setting).GetLong(0) != 0; }
template <auto setting, int value> bool Reads(Driver& driver) { return (driver.*setting).GetLong(0) == value; }
template <auto setting> bool EnabledAs(Driver& driver) { return (driver.*setting).IsEnabled(); }

// The orientations 1 to 4
inline const std::vector<ValueText> quarterTurns = {
    {1, "0 degrees"}, {2, "90 degrees"}, {3, "180 degrees"}, {4, "270 degrees"}};

// Lengths in the user's unit and with the user's decimal separator. Pixels count at the given resolution.
std::string LengthAsText(Driver& driver, const Rational& inches, RationalTag& resolution);
Rational LengthFromText(Driver& driver, const std::string& text, RationalTag& resolution); // inches

// An on/off setting that is saved, and whose change clears the selected user preference
Row<int> SavedSwitch(const char* name, int id, std::optional<Cell<bool>> enabled, int twain);

bool HasFlatbedAndFeeder(Driver& driver);
bool SidesScanDifferently(Driver& driver);      // for the thread that scans: they do not share their settings
int BrightnessLevel(Driver& driver, int value); // -2, -1 and 0 stand for levels of the model

// Brightness and contrast fold a switch and a level into one value. One value stands for "automatic".
template <auto automatic, auto manual, int isAuto> int ReadFolded(LongTag& tag, int index) {
    Driver& d = tag.driver;
    return (d.*automatic).GetLong(index) == 1 ? isAuto : (d.*manual).GetLong(index);
}
inline int NearestFolded(LongTag& tag, int value, int isAuto) { // below it nothing is offered
    return value < isAuto ? tag.GetChoice().GetLong(Choice::First) : value;
}
template <auto automatic, auto manual, int isAuto> void WriteFolded(LongTag& tag, int index, const int& value) {
    Driver& d = tag.driver;
    const int nearest = NearestFolded(tag, value, isAuto);
    (d.*automatic).SetLong(index, nearest == isAuto);
    if (nearest != isAuto) (d.*manual).SetLong(index, nearest);
}
std::string LevelText(Driver& driver, int value, int isAuto);
std::string ShowBrightness(LongTag& tag, int index); // "Auto" while no level can be set
int MiddleContrast(Driver& driver);

Rational NumberFromText(const std::string& text); // "1/40" or "0.025", with either decimal separator

void SendBrightnessToPanel(Driver& driver);      // to a scanner that shows it itself
void SendSeparationKeyToScanner(Driver& driver); // NotSeparateButton; an error leaves the setting as it is

// The imprinter goes on from the counters that the settings hold, and so does the next start of the driver.
void SendCounterStarts(Driver& driver);
void KeepCountersInStep(Driver& driver, const std::function<void()>& change); // which may bring back others

// A setting that separates jobs takes DetectJobSep with it, unless DetectJobSep has changed that setting.
void FollowInDetectJobSep(Driver& driver, int index, bool separates);
