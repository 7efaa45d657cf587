// Lengths as text in the user's unit, and rationals in the narrow forms that others expect
#pragma once
#include "KorClassLib/rational.h"
#include <string>

struct RationalAreaC {
    bool supported = false;
    Rational minimum, maximum, defaultValue;
};
struct RationalLimits {
    Rational minimum, maximum;
};

std::string FormatMeasurement(const Rational& inches, int unit); // PixError::Parameter for pixels
Rational ParseMeasurement(const std::string& text, int defaultUnit, const Rational& resolution); // inches
unsigned PackRational16(int numerator, int denominator);
Rational UnpackRational16(unsigned packed);
Rational LimitRationalToShort(const Rational& value); // terms into 16 bits
