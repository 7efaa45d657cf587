// An exact fraction: resolutions, lengths in inches, scale factors
#pragma once
#include <compare>
#include <concepts>
#include <numeric>
#include <type_traits>

// The two numbers as the host passes them, not reduced
struct RationalPair {
    int num = 0, den = 1;
};

// Reduced when it is built; a pair written in place through the base stays as it is until the next operation.
struct Rational : RationalPair {
    constexpr Rational() = default;
    constexpr Rational(long long numerator, long long denominator = 1) {
        if (denominator == 0) denominator = 1;
        if (denominator != 1) {
            const long long divisor = std::gcd(numerator, denominator);
            numerator /= divisor;
            denominator /= divisor;
        }
        for (; denominator > 1'000'000; denominator /= 10) numerator /= 10;
        num = static_cast<int>(numerator);
        den = static_cast<int>(denominator);
    }
    constexpr Rational(const RationalPair& raw) : Rational(raw.num, raw.den) {}
    Rational(std::floating_point auto, long long = 1) = delete; // would cut the fraction off

    constexpr int IntegerPart() const { return static_cast<int>(1LL * num / (den == 0 ? 1 : den)); }
};
static_assert(sizeof(Rational) == 8 && std::is_trivially_copyable_v<Rational> && std::is_standard_layout_v<Rational>);

constexpr Rational operator*(const Rational& a, const Rational& b) {
    return {1LL * a.num * b.num, 1LL * a.den * b.den};
}
constexpr Rational operator/(const Rational& a, const Rational& b) {
    return {1LL * a.num * b.den, 1LL * a.den * b.num};
}
constexpr Rational operator+(const Rational& a, const Rational& b) {
    return {1LL * a.num * b.den + 1LL * a.den * b.num, 1LL * a.den * b.den};
}
constexpr Rational operator-(const Rational& a, const Rational& b) {
    return {1LL * a.num * b.den - 1LL * a.den * b.num, 1LL * a.den * b.den};
}
constexpr bool operator==(const Rational& a, const Rational& b) { return 1LL * a.num * b.den == 1LL * a.den * b.num; }
constexpr std::weak_ordering operator<=>(const Rational& a, const Rational& b) {
    const long long left = 1LL * a.num * b.den, right = 1LL * a.den * b.num;
    return (a.den < 0) == (b.den < 0) ? left <=> right : right <=> left;
}
