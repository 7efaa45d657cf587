#include "sdklib/tags/tag_scopes.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
struct NextModule {
    static inline std::vector<std::tuple<int, int, int>> heard;
    static inline int answer = 0;
    static int Entry(InstanceRecord*, int message, intptr_t parameter1, intptr_t parameter2) {
        heard.emplace_back(message, parameter1, parameter2);
        return answer;
    }
    explicit NextModule(TestHost& host) {
        heard.clear();
        answer = 0;
        const ModuleRecord module{Entry, 0, host.record, 0};
        host.Send(0x110, reinterpret_cast<intptr_t>(&module));
    }
};
} // namespace

TEST(HostMessages, ValuesOfEachTypeGoInAndOut) {
    TestHost host;
    int value = 0;
    EXPECT_EQ(host.Send(0x321, 1282, 200), 0);
    EXPECT_EQ(host.Send(0x310, 1282, &value), 0);
    EXPECT_EQ(value, 200);
    EXPECT_EQ(host.Send(0x330, 1282, &value), 0);
    EXPECT_EQ(value, 128);

    const int given[2] = {1200, 2};
    int pair[2];
    EXPECT_EQ(host.Send(0x322, 282, given), 0);
    EXPECT_EQ(host.Send(0x311, 282, pair), 0);
    EXPECT_THAT(pair, ElementsAre(600, 1));
    EXPECT_EQ(host.Send(0x412, TagAt(282, 1), pair), 0);
    EXPECT_THAT(pair, ElementsAre(200, 1));

    char text[8] = "";
    EXPECT_EQ(host.Send(0x320, 1294, "A3"), 0);
    EXPECT_EQ(host.Send(0x312, TagAt(1294, sizeof text), text), 0);
    EXPECT_STREQ(text, "A3");
    EXPECT_EQ(host.Send(0x332, TagAt(1294, 4), text), 0);
    EXPECT_STREQ(text, "Let") << "cut to the host's buffer";
    EXPECT_EQ(host.Send(0x314, 1294, &value), 0);
    EXPECT_EQ(value, 3) << "with the zero";

    unsigned short words[3] = {0, 0, 0xABCD};
    EXPECT_EQ(host.Send(0x410, 1294, words), 0);
    EXPECT_EQ(host.Send(0x414, TagAt(1294, 0), words + 1), 0);
    EXPECT_THAT(words, ElementsAre(2, 7, 0xABCD)) << "a short answer takes two bytes";
    EXPECT_EQ(host.Send(0x363, TagAt(277, 2), words), 0);
    EXPECT_EQ(words[0], 262);
    EXPECT_EQ(host.Send(0x363, TagAt(259, 5), words), 0);
    EXPECT_EQ(words[0], 262);
}

TEST(HostMessages, ErrorsStandBesideTheErrorThatTheHostSet) {
    TestHost host;
    int value = 77;
    host.Send(0x200, 0x1234);
    EXPECT_EQ(host.Send(0x310, 4711, &value), static_cast<int>(0xEE6A1234));
    EXPECT_EQ(value, 77);
    EXPECT_EQ(host.Send(0x310, TagAt(1282, 9), &value), Packed(-4501, 0x1234)) << "an index outside";
    EXPECT_EQ(host.Send(0x310, 1282, 16), Packed(-4501, 0x1234)) << "no memory there";
    EXPECT_EQ(host.Send(0x320, 1294, 16), Packed(-4501, 0x1234));
    EXPECT_EQ(host.Send(0x321, 4711, 5), 0) << "setters pass over what is missing";
}

TEST(HostMessages, IdZeroNumbersTheSettings) {
    TestHost host;
    int count = 0, id = 0;
    host.Send(0x314, 0, &count);
    std::vector<int> ids;
    for (int i = 0; host.Send(0x310, TagAt(0, i), &id) == 0; ++i) ids.push_back(id);
    EXPECT_EQ(ids.size(), static_cast<size_t>(count));
    EXPECT_EQ(ids[0], 1290);
    EXPECT_EQ(std::ranges::count(ids, 0), 0);
    host.Send(0x520);
    host.Send(0x314, 0, &id);
    EXPECT_EQ(id, count) << "also after another start";
}

TEST(HostMessages, WhatTheDriverDoesNotKeepForItselfIsPassedOn) {
    TestHost host;
    NextModule next(host);
    NextModule::answer = 5;
    EXPECT_EQ(host.Send(0x321, 0x6FF, 1), 5);
    EXPECT_EQ(host.Send(0x321, 0x700, 2), 0);
    EXPECT_EQ(host.Send(0x321, 0x76A, 3), 0);
    EXPECT_EQ(host.Send(0x323, 0x76B, 4), 5);
    EXPECT_EQ(host.Send(0x7777, 1, 2), 5) << "without its highest digit";
    EXPECT_THAT(NextModule::heard,
                ElementsAre(std::tuple(0x321, 0x6FF, 1), std::tuple(0x323, 0x76B, 4), std::tuple(0x777, 1, 2)));
    ModuleRecord record;
    host.Send(0x110, 0);
    host.Send(0x112, 0, &record);
    EXPECT_EQ(record.entry, nullptr);
    EXPECT_EQ(host.Send(0x7777, 1, 2), 0);
}

TEST(HostMessages, APipeThatOnlyAsksWhoTheDriverIs) {
    TestHost host;
    int value;
    host.record->pipeMode = 2;
    EXPECT_EQ(host.Send(0x310, 1282, &value), Packed(-4587));
    char text[128];
    EXPECT_EQ(host.Send(0x220, -4500, text), 0);
}

TEST(HostMessages, TheFirstBackWindowFollowsTheFirstFrontWindow) {
    TestHost host;
    SDKTagBaseC& window = host.driver->FindTag(1690);
    const auto inWindow = [&](int number) {
        window.SetLong(0, number);
        return host.driver->TagGetLong(1282);
    };
    window.SetLong(0, 1);
    host.Send(0x321, 1282, 50);
    EXPECT_EQ(window.GetLong(0), 1);
    window.SetLong(0, 2);
    host.Send(0x321, 1282, 60);
    EXPECT_THAT((std::vector{inWindow(-2), inWindow(-1), inWindow(1), inWindow(2)}), ElementsAre(128, 50, 50, 60));
}

TEST(HostMessages, SettingsFilesKeepEveryWindow) {
    TestHost host;
    SDKTagBaseC& window = host.driver->FindTag(1690);
    window.SetLong(0, 2);
    host.Send(0x321, 1282, 60);
    char text[16];
    const auto saved = [&](const char* section, const char* file) {
        GetPrivateProfileStringA(section, "Brightness(2)", "none", text, sizeof text, file);
        return std::string(text);
    };
    EXPECT_EQ(host.Send(0x346, reinterpret_cast<intptr_t>("Mine"), "C:\\own.ini"), 0);
    EXPECT_EQ(saved("Mine", "C:\\own.ini"), "60");
    EXPECT_EQ(host.Send(0x346), 0);
    EXPECT_EQ(saved("TQ7730X-Orvik TQ-7730X", "setscan.ini"), "60");

    host.Send(0x340, 1282);
    EXPECT_EQ(host.Send(0x347, reinterpret_cast<intptr_t>("Mine"), "C:\\own.ini"), 0);
    EXPECT_EQ(host.driver->TagGetLong(1282), 60);

    platform::FailNextFileCall(platform::FileCall::Write, ERROR_DISK_FULL);
    EXPECT_EQ(host.Send(0x346, reinterpret_cast<intptr_t>("Mine"), "C:\\other.ini"), Packed(-4512));
    EXPECT_FALSE(IgnoreDisabled::Is(*host.driver));
    static constexpr auto failing = [](const char*, const char*, const char*, const char*) -> int { return -4517; };
    EXPECT_EQ(host.Send(0x348, reinterpret_cast<intptr_t>(+failing)), Packed(-4517));
}

TEST(HostMessages, DialogsLeaveTheOldSideEffectsOff) {
    TestHost host;
    int seen = -1, window = 0;
    platform::UseDialog([&](HWND dialog) {
        seen = host.driver->TagGetLong(5374);
        window = host.driver->m_hDialog == dialog && host.driver->m_bInDialog;
        SendMessageA(dialog, WM_COMMAND, IDOK, 0);
    });
    host.Send(0x126, 1, 2);
    EXPECT_EQ(host.Send(0x120, 0, 0x10), 0);
    EXPECT_EQ(seen, 0);
    EXPECT_TRUE(window);
    EXPECT_EQ(host.driver->TagGetLong(5374), 1);
    EXPECT_EQ(host.driver->m_lpfnPaint, 0);
    EXPECT_EQ(host.driver->m_hDialog, nullptr);
    EXPECT_EQ(host.Send(0x120), -4526) << "cancelled";
}
