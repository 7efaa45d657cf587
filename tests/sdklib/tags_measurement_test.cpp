#include "sdklib/localisation.h"
#include "sdklib/tags/measurement.h"
#include "sdklib/tags/string_tag_list.h"
#include <clocale>
#include <filesystem>
#include <gmock/gmock.h>
#include <unistd.h>

TEST(Measurement, ShowsLengthsInTheUsersUnit) {
    struct {
        Rational inches;
        int unit;
        const char* text;
    } const cases[] = {
        {{17, 2}, 1, "8 1/2\""}, {{1, 3}, 1, "1/3\""},    {{10, 3}, 1, "3.33333\""},
        {2, 1, "2\""},           {{17, 2}, 2, "21.59cm"}, {{1, 2}, 3, "36pt"},
    };
    for (const auto& [inches, unit, text] : cases) EXPECT_EQ(FormatMeasurement(inches, unit), text);
    for (const int unit : {0, 4}) EXPECT_THROW(FormatMeasurement(1, unit), int);
}

TEST(Measurement, ReadsWhatTheUserTyped) {
    struct {
        const char* text;
        Rational inches;
    } const cases[] = {
        {"8.5", {17, 2}},
        {" 8 1/2\"", {17, 2}},
        {"21.59cm", {17, 2}},
        {"17/2in", {17, 2}},
        {"21.59 cm", {17, 2}},
        {"300pi", 1},
        {"36pt", {1, 2}},
        {"3/0", 3},
        {"", 0},
        {"-4", 0},
        {"8 ", 8},
        {"8 cm", {400, 127}},
        {"123456789012", 200000000},
        {"8.", 8},
        {"x", 0},
    };
    for (const auto& [text, inches] : cases) EXPECT_EQ(ParseMeasurement(text, 1, 300), inches) << text;
    EXPECT_EQ(ParseMeasurement("600", 0, 300), 2);
    EXPECT_THROW(ParseMeasurement("8 1", 1, 300), int);
}

// What the host program does with setlocale changes no text that is read again.
TEST(Measurement, DoesNotFollowTheHostsLocale) {
    const std::string folder = testing::TempDir() + "locales-" + std::to_string(getpid());
    std::filesystem::create_directory(folder);
    ASSERT_EQ(std::system(("localedef -i de_DE -f UTF-8 '" + folder + "/comma'").c_str()), 0);
    setenv("LOCPATH", folder.c_str(), true);
    ASSERT_TRUE(std::setlocale(LC_NUMERIC, "comma"));
    char text[8];
    std::snprintf(text, sizeof text, "%g", 0.5);
    EXPECT_STREQ(text, "0,5");
    EXPECT_EQ(FormatMeasurement({17, 2}, 2), "21.59cm");
    EXPECT_EQ(TranslateFormat(nullptr, "%4.1f %%", 0.5), " 0.5 %");
    std::setlocale(LC_NUMERIC, "C");
    unsetenv("LOCPATH");
    std::filesystem::remove_all(folder);
}

TEST(Measurement, NarrowsRationals) {
    EXPECT_EQ(PackRational16(17, 2), 0x20011u);
    EXPECT_EQ(UnpackRational16(PackRational16(200000, 3)), 50000);
    struct {
        RationalPair wide, narrow;
    } const cases[] = {
        {{100000, 3}, {10000, 1}},
        {{32767, 65536}, {3276, 6553}},
        {{-40000, 7}, {-4000, 1}},
        {{-300, 7}, {-300, 7}},
    };
    for (const auto& [wide, narrow] : cases) EXPECT_EQ(LimitRationalToShort(wide), Rational(narrow)) << wide.num;
}

TEST(EscapedText, ComesBackAsItWas) {
    std::string all;
    for (int code = 1; code < 256; ++code) all += static_cast<char>(code);
    EXPECT_EQ(EscapeText("say \"hi\""), "say=20=22hi=22");
    EXPECT_EQ(EscapeText("A=B\t"), "A=3dB=09");
    EXPECT_EQ(UnescapeText(EscapeText(all)), all);
    EXPECT_EQ(EscapeText(all).find_first_of(" \"\r\n\t"), std::string::npos);

    struct {
        const char *damaged, *text;
    } const cases[] = {{"AB=4", "AB"}, {"AB=", "AB"}, {"A=zzB", "A"}, {"=3D", "="}};
    for (const auto& [damaged, text] : cases) EXPECT_EQ(UnescapeText(damaged), text);
}
