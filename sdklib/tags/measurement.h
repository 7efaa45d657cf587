// Lengths as text in the user's unit, and rationals in the narrow forms that others expect
#pragma once
#include "KorClassLib/rational.h"
#include <string>

struct RationalAreaC { bool supported = false; Rational minimum, maximum, defaultValue; };
struct RationalLimits { Rational minimum, maximum; };

std::string FormatMeasurement(const Rational& inches, long unit); // PixError::Parameter for pixels
Rational ParseMeasurement(const std::string& text, long defaultUnit, const Rational& resolution); // inches
unsigned long PackRational16(long numerator, long denominator);
Rational UnpackRational16(unsigned long packed);
Rational LimitRationalToShort(const Rational& value); // terms into 16 bits
