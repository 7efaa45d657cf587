#include "KorClassLib/rational.h"
#include <gtest/gtest.h>

namespace {

std::string Text(const Rational& value) { return std::to_string(value.num) + "/" + std::to_string(value.den); }

TEST(RationalTest, IsReducedAndKeptInRange) {
    const struct {
        int num, den;
        const char* result;
    } cases[] = {{6, 4, "3/2"},
                 {12000, 254, "6000/127"},
                 {0, 5, "0/1"},
                 {5, 0, "5/1"},
                 {-6, 4, "-3/2"},
                 {6, -4, "3/-2"},
                 {2'000'001, 3'000'000, "666667/1000000"},
                 {123'456'789, 7'000'001, "12345678/700000"},
                 {1, 3'000'000, "0/300000"},
                 {1, -3'000'000, "1/-3000000"},
                 {-2147483647 - 1, -1, "-2147483648/-1"}};
    for (const auto& each : cases) EXPECT_EQ(Text({each.num, each.den}), each.result);
    EXPECT_EQ(Rational(-7, 2).IntegerPart(), -3);
    EXPECT_EQ(Rational(3, -2).IntegerPart(), -1);
}

TEST(RationalTest, ComputesBeyond32Bits) {
    EXPECT_EQ((Rational(11'692'913, 1'000'000) * 600).IntegerPart(), 7015); // the lines of an A4 page
    EXPECT_EQ(Text(Rational(100'000) * 100'000), "1410065408/1");           // does not fit: the low bits
    EXPECT_EQ(Text(Rational(3, 4) / 0), "3/1");
    EXPECT_EQ(Text(Rational(1, 6) + Rational(1, 10)), "4/15");
    EXPECT_EQ(Text(Rational(1, 6) - Rational(1, 10)), "1/15");
    EXPECT_EQ(Text(Rational(1, -2) + 0), "1/-2");
}

TEST(RationalTest, IsOrderedByItsValue) {
    const Rational ordered[] = {{-2'000'000'000, 3},  -1,     {1, -2},      0, {1, 3},
                                {999'999, 1'000'000}, {7, 2}, 2'000'000'000};
    for (const Rational& a : ordered)
        for (const Rational& b : ordered) {
            EXPECT_EQ(a < b, &a < &b) << Text(a) << " " << Text(b);
            EXPECT_EQ(a == b, &a == &b) << Text(a) << " " << Text(b);
        }
    Rational raw;
    static_cast<RationalPair&>(raw) = {2, 4};
    EXPECT_EQ(raw, Rational(1, 2));
}

} // namespace
