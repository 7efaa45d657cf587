// What the imprinter prints, and its counters
#include "driver/Bexa/bexa_driver.h"
#include "platform/isis.h"
#include "tests/driver/settings_fixture.h"

class ImprinterTest : public SettingsTest {};

TEST_F(ImprinterTest, TextIsWrittenAsTheScannerReadsIt) {
    const std::string brackets(32, '['), escaped = [] {
        std::string text;
        for (int i = 0; i < 32; ++i) text += "\\[";
        return text;
    }();
    enum { Fine, WrongFormat, TooLong };
    struct {
        std::string text, scanner;
        int problem;
    } const cases[] = {
        {"", "", Fine},
        {"No.<C5>", "No.[00012]", Fine},
        {"<C>", "[000000012]", Fine},
        {"<C2C3>", "[07.012]", Fine},
        {"<CC3>", "[000000007.012]", Fine},
        {"<CC35>", "[000000007.012]", Fine},
        {"<C2C>", "[07.000000012]", Fine},
        {"<C1>", "[2]", Fine},
        {"<C0>", "<C0>", WrongFormat},
        {"<C5x>", "<C5x>", WrongFormat},
        {"<C12345>", "<C12345>", Fine},
        {"<C3> <C4>", "[012] [0012]", WrongFormat},
        {"<TIME><MDY>", "\\TIME\\MDY", Fine},
        {"<time>", "<time>", Fine},
        {"<U><D><R><L>", "\x1C\x1D\x1E\x1F", Fine},
        {"a<b", "a<b", Fine},
        {"a\tb\xE9"
         "c",
         "abc", WrongFormat},
        {std::string(32, 'x'), std::string(32, 'x'), Fine},
        {std::string(33, 'x'), std::string(33, 'x'), TooLong},
        {brackets, escaped, Fine},
        {"<C1>" + brackets.substr(1), "[2]" + escaped.substr(2), TooLong},
    };
    for (const auto& [text, scanner, problem] : cases) {
        d.EndorserString = text;
        const ImprinterText result = d.EndorserString.ToScannerString(12, 7);
        EXPECT_EQ(result.text, scanner) << text;
        EXPECT_EQ(result.wrongFormat ? WrongFormat : result.tooLong ? TooLong : Fine, problem) << text;
    }

    d.EndorserString = "\\";
    struct {
        int setting;
        int language;
        const char* scanner;
    } const backslashes[] = {{0, 1033, "\\\\"}, {0, 1041, "\x7F"}, {1, 1041, "\\\\"}, {2, 1033, "\x7F"}};
    for (const auto& [setting, language, scanner] : backslashes) {
        d.EndorserBackSlashChar = setting;
        isis::SetLanguage(language);
        EXPECT_EQ(d.EndorserString.ToScannerString(0, 0).text, scanner) << setting << " " << language;
    }
}

TEST(ImprinterCounters, AreReadBackFromTheScannersText) {
    platform::Reset();
    struct : BexaDriver {
        std::string text;
        std::string GetImprinterFormat() override { return text.empty() ? (ThrowError(PixError::NotReady), "") : text; }
    } d;
    struct {
        const char* text;
        int count;
        int counter1, counter2;
    } const cases[] = {
        {"ABC", 0, -1, -2},          {"ABC[00012]", 1, 12, -2},      {"[007.012]", 2, 12, 7}, {"[1][2]", 1, 2, -2},
        {"[.5][5.][]x[", 0, -1, -2}, {"[007]\\[5\\]", 1, 7, -2},     {"A\\[12]", 1, 12, -2},  {"[-3]", 0, -1, -2},
        {"[[5]", 1, 5, -2},          {"\\TIME[000000009]", 1, 9, -2}};
    for (const auto& [text, count, counter1, counter2] : cases) {
        d.text = text;
        int found = 0;
        int first = -1, second = -2;
        EXPECT_TRUE(d.GetEndorserCounterDigits(found, first, second));
        EXPECT_EQ(std::tuple(found, first, second), std::tuple(count, counter1, counter2)) << text;
    }
    d.text.clear();
    int count = 5;
    int counter = 5;
    EXPECT_FALSE(d.GetEndorserCounterDigits(count, counter, counter));
    EXPECT_EQ(count + counter, 10);
}

TEST_F(ImprinterTest, CountsFromTheStartThatIsSetOrComesBack) {
    constexpr int Start = 1412, All = 0;
    d.EndorserEnable = 1;
    d.EndorserString = "<C3>";
    host.SendNumber(Message::SetLong, Start, 5);
    for (const int restored : {Start, All}) {
        host.Send(Message::SaveValue, restored);
        host.SendNumber(Message::SetLong, Start, 500);
        EXPECT_EQ(d.GetImprinterFormat(), "[500]");
        host.Send(Message::RestoreValue, restored);
        EXPECT_EQ(d.GetImprinterFormat(), "[005]") << restored;
    }
    host.Send(Message::SetText, Start, "77");
    EXPECT_EQ(d.GetImprinterFormat(), "[077]");
}

// These numbers also name the step and the ends of a range.
TEST_F(ImprinterTest, LargeCountersReadAsThemselves) {
    d.EndorserEnable = 1;
    for (const int start : {65533, 65534, 65535}) {
        d.EndorserIncStart = start;
        EXPECT_EQ(d.EndorserIncStart.GetValueAscii(0), std::to_string(start));
    }
}

TEST_F(ImprinterTest, SettingsFollowThePrinterThatIsOn) {
    EXPECT_FALSE(d.EndorserIncReason.IsEnabled());
    EXPECT_EQ(+d.EndorserIncReason, 4);
    d.EndorserEnable = 2;
    EXPECT_EQ(+d.EndorserEnable, 0);
    d.m_bImprinterAvailable = false;
    d.EndorserEnable = 1;
    EXPECT_EQ(+d.EndorserPrintType, 0);
    EXPECT_EQ(+d.EndorserAddonEnable, 1);
    EXPECT_EQ(+d.EndorserEnable, 1);
    EXPECT_EQ(+d.EndorserXOffset, 150);

    d.EndorserOrientation = 4;
    d.EndorserCharacterOrder = 1;
    EXPECT_EQ(+d.EndorserOrientation, 2);
    EXPECT_EQ(+d.EndorserCharacterOrder, 1);
    d.EndorserCharacterOrder = 0;
    EXPECT_EQ(+d.EndorserOrientation, 4);

    d.EndorserFont = "small";
    EXPECT_EQ(+d.EndorserSmallFont, 1);
    d.EndorserFont = "Large";
    EXPECT_EQ(d.EndorserFont.GetAscii(), "Small");
    d.EndorserStringEx = "Text";
    d.EndorserEnable = 0;
    EXPECT_EQ(+d.EndorserSmallFont, 1);
    EXPECT_EQ(d.EndorserStringEx.GetAscii(), "");
    d.EndorserStringEx = "Other";
    EXPECT_EQ(d.EndorserString.GetAscii(), "Text");

    d.EndorserEnable = 1;
    d.EndorserCounterIndex = 2;
    d.EndorserIncStartDlg = 500;
    EXPECT_EQ(+d.EndorserIncStart2, 500);
    EXPECT_EQ(+d.EndorserIncStart, 0);
    d.EndorserIncReasonDlg = 3;
    EXPECT_EQ(d.EndorserIncReasonDlg.GetValueAscii(0), "Every Page");
    EXPECT_EQ(+d.EndorserIncReason2, 3);
}
