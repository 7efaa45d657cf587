#include "driver/tagdefs/tag_rules.h"
#include "driver/sdk_driver.h"
#include "driver/text_helpers.h"
#include "sdklib/tags/tag_scopes.h"

std::string LengthAsText(Driver& driver, const Rational& inches, RationalTag& resolution) {
    const long unit = driver.Units;
    if (unit == 0) return std::to_string((inches * resolution).IntegerPart());
    std::string text = FormatMeasurement(inches, unit);
    ToLocaleDecimal(text);
    return text;
}
Rational LengthFromText(Driver& driver, const std::string& text, RationalTag& resolution) {
    std::string number = text;
    FromLocaleDecimal(number);
    return ParseMeasurement(number, driver.Units, resolution);
}

bool HasFlatbedAndFeeder(Driver& driver) {
    return driver.m_dwFeatures & ModelFeature::Flatbed && driver.m_dwFeatures & ModelFeature::Feeder;
}
bool SidesScanDifferently(Driver& driver) {
    return (driver.m_bInScanPageLoaded || driver.m_bScanning) && !driver.m_bSidesShareSettings;
}
long DitherPattern(Driver& driver) { return driver.Dither.GetChoice().FindAscii(driver.Dither.GetAscii()).value - 1; }
long BrightnessLevel(Driver& driver, long value) {
    static constexpr long parameters[] = {4001, 4002, 4003};
    return value < -2 || value > 0 ? value : driver.GetModelLong(parameters[value + 2], 0);
}
void FollowInDetectJobSep(Driver& driver, int index, bool separates) {
    if (Busy::Is(driver.DetectJobSep)) return;
    if (!separates) driver.DetectJobSep.SetLong(index, 0);
    else if (driver.DetectJobSep.GetLong(index) == 0) driver.DetectJobSep.SetLong(index, 2);
}
