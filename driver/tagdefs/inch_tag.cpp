#include "driver/tagdefs/inch_tag.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/localisation.h"
#include <algorithm>

// Where the scanner finds the page by itself, the area is not the user's. During a scan it tells what was found.
static bool IsAreaOpen(Driver& driver) { return driver.m_bScanning || driver.IsNoPageDetection(); }

InchTagC::InchTagC(Driver& owner, const char* name, Axis along, AreaValue value)
    : RationalTag(owner, {.name = name,
                          .saved = true,
                          .sticky = false,
                          .enabled = IsAreaOpen,
                          .panel = Panel::OffUnlessIdle,
                          .notify = true}),
      axis(along), m_Value(value) {}

Rational InchTagC::GetScaledRational(int index) { return driver.PageSize.PageToPaper(Get(index)); }

ResolutionC& InchTagC::GetResolution() { return axis == Horizontal ? driver.XResolution : driver.YResolution; }
bool InchTagC::RunsAcrossFeeder() { return (driver.ScanOrientation ^ driver.DataOrientation ^ axis) & 1; }
int InchTagC::GetMostPixels() {
    if (!IsSize()) return 0;
    return RunsAcrossFeeder() ? driver.m_lDefaultWidthPixels : driver.m_lDefaultLengthPixels;
}

Choice InchTagC::GetExactChoice() {
    const auto [smallest, page] = driver.GetAxisRange(axis);
    if (!IsSize()) return Range(0, page - smallest, 0, 0);
    const Rational rest = page - (axis == Horizontal ? driver.XPositionInch : driver.YPositionInch).GetRational(0);
    Rational largest = rest;
    if (const int pixels = GetMostPixels()) {
        ResolutionC& resolution = RunsAcrossFeeder() ? driver.XResolution : driver.YResolution;
        largest = std::min(largest, Rational(pixels, Rational(resolution).IntegerPart()));
    }
    return Range(smallest, largest, 0, rest);
}
// Hosts take the terms of these lengths as 16-bit numbers.
Choice InchTagC::OwnChoice() {
    Choice choice = GetExactChoice();
    choice.minimum = LimitRationalToShort(choice.minimum);
    choice.maximum = LimitRationalToShort(choice.maximum);
    return choice;
}
void InchTagC::WriteOwn(int index, const Rational& inches) { Store(index, LimitRationalToShort(inches)); }
Rational InchTagC::GetDisabledValue() { return GetExactChoice().defaultValue; }

std::string InchTagC::GetValueAscii(int index, unsigned) {
    if (IsSize() && driver.TagAutoSize != 0) return Translate(&driver, "Auto");
    return LengthAsText(driver, Get(index), GetResolution());
}
void InchTagC::SetValueAscii(const std::string& text, unsigned) {
    SetRational(0, LengthFromText(driver, text, GetResolution()));
}
