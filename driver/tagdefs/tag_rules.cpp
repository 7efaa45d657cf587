#include "driver/tagdefs/tag_rules.h"
#include "driver/sdk_driver.h"
#include "driver/text_helpers.h"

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
