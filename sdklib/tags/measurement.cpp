#include "sdklib/tags/measurement.h"
#include "KorClassLib/plain_numbers.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/tags/tag_text.h"
#include <algorithm>
#include <bit>
#include <cctype>
#include <cstdio>
#include <limits>

enum Unit { Pixels, Inches, Centimetres, Points };

static std::string Number(double value, const char* unit) {
    const PlainNumbers scope;
    char text[64];
    std::snprintf(text, sizeof text, "%g%s", value, unit);
    return text;
}
static std::string InchesAsText(const Rational& inches) {
    const int whole = inches.IntegerPart();
    const Rational fraction = inches - whole;
    if (fraction.num == 0) return ToText(whole) + "\"";
    if (whole == 0) return ToText(fraction) + "\"";
    if (std::has_single_bit(static_cast<unsigned>(fraction.den))) return ToText(whole) + " " + ToText(fraction) + "\"";
    return Number(double(inches.num) / inches.den, "\"");
}
std::string FormatMeasurement(const Rational& inches, int unit) {
    switch (unit) {
    case Inches: return InchesAsText(inches);
    case Centimetres: return Number(double(inches.num) / inches.den * 2.54, "cm");
    case Points: return Number(double(inches.num) / inches.den * 72, "pt");
    default: ThrowError(PixError::Parameter);
    }
}

namespace {
// Reads a length from left to right: "8.5", "17/2", "8 1/2", each with or without a unit.
class LengthReader {
public:
    explicit LengthReader(const std::string& text) : m_Next(text.c_str()) {}
    Rational ReadValue();
    int ReadUnit(int defaultUnit);
    bool TooLarge() const { return m_bTooLarge; }

private:
    static constexpr int LIMIT = 200'000'000;
    const char* m_Next;
    bool m_bTooLarge = false;

    bool AtDigit() const { return std::isdigit(static_cast<unsigned char>(*m_Next)) != 0; }
    void SkipBlanks() {
        while (*m_Next == ' ' || *m_Next == '\t') ++m_Next;
    }
    bool Skip(char expected) { return *m_Next == expected && ++m_Next; }
    int ReadDigits() {
        long long value = 0;
        for (; AtDigit(); ++m_Next) value = std::min(value * 10 + (*m_Next - '0'), LIMIT + 1LL);
        m_bTooLarge |= value > LIMIT;
        return static_cast<int>(std::min<long long>(value, LIMIT));
    }
    Rational ReadDecimals() {
        int value = 0, scale = 1;
        for (; AtDigit() && scale < LIMIT / 2; ++m_Next, scale *= 10) value = value * 10 + (*m_Next - '0');
        return {value, scale};
    }
};
Rational LengthReader::ReadValue() {
    SkipBlanks();
    const int whole = ReadDigits();
    if (m_bTooLarge) return whole;
    if (Skip('.')) return Rational(whole) + ReadDecimals();
    if (Skip('/')) return {whole, ReadDigits()};
    SkipBlanks();
    if (!AtDigit()) return whole;
    const int numerator = ReadDigits();
    if (!Skip('/')) ThrowError(PixError::Parameter);
    return Rational(whole) + Rational(numerator, ReadDigits());
}
int LengthReader::ReadUnit(int defaultUnit) {
    SkipBlanks();
    const std::string rest = m_Next;
    if (rest.starts_with('"') || rest.starts_with("in")) return Inches;
    if (rest.starts_with("cm")) return Centimetres;
    if (rest.starts_with("pt")) return Points;
    if (rest.starts_with("pi")) return Pixels;
    return defaultUnit;
}
} // namespace

Rational ParseMeasurement(const std::string& text, int defaultUnit, const Rational& resolution) {
    LengthReader reader(text);
    const Rational value = reader.ReadValue();
    if (reader.TooLarge()) return value;
    switch (reader.ReadUnit(defaultUnit)) {
    case Pixels: return value / resolution;
    case Centimetres: return value * Rational(100, 254);
    case Points: return value * Rational(1, 72);
    default: return value;
    }
}

unsigned PackRational16(int numerator, int denominator) {
    for (; numerator > 0xFFFF || denominator > 0xFFFF; numerator /= 2) denominator /= 2;
    return static_cast<unsigned>(denominator & 0xFFFF) << 16 | (numerator & 0xFFFF);
}
Rational UnpackRational16(unsigned packed) { return {packed & 0xFFFF, packed >> 16}; }

Rational LimitRationalToShort(const Rational& value) {
    using Short = std::numeric_limits<short>;
    const auto fits = [](int term) { return term >= Short::min() && term <= Short::max(); };
    int numerator = value.num, denominator = value.den;
    for (; !fits(numerator) || !fits(denominator); numerator /= 10) denominator /= 10;
    return {numerator, denominator};
}
