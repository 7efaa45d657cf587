#include "driver/tagdefs/resolution.h"
#include "driver/sdk_driver.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

bool ResolutionC::IsHorizontal() const { return this == &driver.XResolution; }
int ResolutionC::GetKind() { return driver.GetImageKind() + (IsHorizontal() ? 0 : 3); }
bool ResolutionC::FollowsHorizontal() { return !IsHorizontal() && driver.m_aResType[GetKind()] == AsHorizontal; }
bool ResolutionC::MayFollowHorizontal() const {
    return !IsHorizontal() && std::ranges::count(driver.m_aResType, AsHorizontal) > 0;
}

Choice ResolutionC::OwnChoice() {
    if (FollowsHorizontal()) return driver.XResolution.GetChoice();
    const int kind = GetKind();
    const std::vector<Rational>& values = driver.m_aResValues[kind]; // the default comes first
    switch (driver.m_aResType[kind]) {
    case InSteps: return Range(values[1], values[2], values[3], values[0]);
    case Listed: return List(std::span(values).subspan(1), values[0]);
    default: ThrowError(PixError::Software);
    }
}
Rational ResolutionC::Read(int index) {
    return FollowsHorizontal() ? driver.XResolution.GetRational(index) : Stored(index);
}
// It keeps its value; that of the first front window speaks for all windows.
Rational ResolutionC::GetDisabledValue() {
    std::optional<Selected> window;
    if (IsWindowZero()) window.emplace(driver.Window, 1);
    return Read(0);
}
void ResolutionC::WriteOwn(int index, const Rational& value) {
    if (Busy::Is(*this)) return; // the other axis hands the value back
    Busy setter(*this);
    Store(index, value);
    if (FollowsHorizontal()) return driver.XResolution.SetRational(index, value);
    if (IsHorizontal()) driver.YResolution.SetRational(index, value);
    if (driver.UseOldAffects != 0) driver.ResetScanArea();
}

// A page that is turned lies with its length across the feeder.
void ResolutionC::UpdateAxisLengths() {
    const bool isWidth = IsHorizontal() == (driver.TagRotationPage == 0);
    if (driver.m_bUpdateAxisLengths) {
        const int highest = OwnChoice().GetLong(Choice::Last);
        (IsHorizontal() ? driver.m_MaxWidth : driver.m_MaxLength) =
            Rational(isWidth ? driver.m_lMaxWidthPixels : driver.m_lMaxLengthPixels, highest);
    }
    driver.PageSize.ApplyRotation();
    if (IsHorizontal() && driver.YResolution.FollowsHorizontal()) driver.YResolution.UpdateAxisLengths();
}
