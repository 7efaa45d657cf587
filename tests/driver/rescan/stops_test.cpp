// The operator stops a stack, or something keeps its next sheet away: none of this reaches the stack behind it.
#include "tests/driver/rescan/marked_sheets.h"
#include <gmock/gmock.h>

namespace {
using testing::EndsWith;

void PressStopBefore(MarkedScans& host, const std::string& command, int time) {
    host.scanner.BeforeCommand([&host, command, left = std::make_shared<int>(time)](const std::string& name) {
        if (name != command || --*left != 0) return;
        platform::Advance(1000); // the keys are looked at once a second
        host.scanner.PressKeys({.stop = true});
    });
}

TEST(QuestionWithoutASheet, LeavesTheTypeOfTheNextScanToTheHost) {
    const std::pair<const char*, void (*)(MarkedScans&)> cases[] = {
        {"open cover",
         [](MarkedScans& host) {
             host.scanner.SetFault({"PANEL W", platform::CoverOpen});
         }},
        {"jam on the way in",
         [](MarkedScans& host) {
             host.scanner.SetFault({"POS 1", platform::PaperJam});
         }},
        {"stop key", [](MarkedScans& host) {
             PressStopBefore(host, "IMAGE", 1);
             EXPECT_EQ(host.ScanPage(), 0);
         }}};
    for (const auto& [name, prevent] : cases) {
        SCOPED_TRACE(name);
        MarkedScans host("ScanType=3");
        host.Feed({{1, 2}, {3, 4}});
        prevent(host);
        EXPECT_NE(host.AskForPaper(), ScanningHost::Paper);
        host.Set("ScanType", 4);
        host.Feed({{5, 6}});
        EXPECT_THAT(host.ScanNumbers(), EndsWith("3f 4b 5f 6b"));
    }
}

// Most of these sheets are looked at while the host asks for paper: no scan runs that could see the key.
TEST(StopKey, EndsItsOwnStackAmongBlankBacks) {
    for (const char* const size : {"TagAutoSize=0", "TagAutoSize=1"})
        for (const int image : {1, 2, 3}) {
            SCOPED_TRACE(size + std::to_string(image));
            MarkedScans host("TagBlankSkip=1, " + std::string(size));
            host.Feed({{1, 0}, {2, 0}, {3, 0}, {4, 0}, {5, 0}, {6, 0}});
            PressStopBefore(host, "IMAGE", image);
            const size_t stopped = host.ScanAll().size();
            EXPECT_LE(stopped, 3u);
            host.Feed({});
            EXPECT_EQ(host.ScanAll().size(), 6 - stopped);
        }
}

// The scanner has stopped its batch by then, yet the rest of the sheet is to come.
TEST(StopKey, HidesNoJamBehindIt) {
    MarkedScans host("WindowCountFront=2, ScanAhead=1, ScanAheadMaxPages=4");
    host.Feed({{1, 0}, {2, 0}});
    PressStopBefore(host, "IMAGE", 1);
    host.scanner.SetFault({"IMAGE", platform::PaperJam, 2});
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.ScanPage(), PixError::Jam);
}

constexpr const char* KindsOfStack[] = {"ScanType=3",
                                        "ScanType=4",
                                        "TagBlankSkip=1",
                                        "TagBlankSkip=1, BitsPerSample=8",
                                        "PatchcodeEnable=1",
                                        "ScanAhead=1, ScanAheadMaxPages=0",
                                        "ScanAhead=1, ScanAheadMaxPages=1, ScanType=4"};

// Whoever reads the key: the host's thread, which asks for paper, or the scan's.
TEST(StopKey, EndsTheStackBeforeItsNextSheet) {
    for (const char* const settings : KindsOfStack)
        for (const char* const moment : {"POS 1", "SCAN", "IMAGE"}) {
            SCOPED_TRACE(settings + std::string(", ") + moment);
            MarkedScans host(settings);
            host.Feed({{1, 0}, {2, 0}, {3, 0}});
            PressStopBefore(host, moment, 1);
            host.ScanAll();
            EXPECT_EQ(host.SheetsOut(), "10");
            host.Feed({});
            host.ScanAll();
            EXPECT_EQ(host.SheetsOut(), "10 20 30");
        }
}

// An empty feeder would be looked at once more, as the host has taken its time for the page.
TEST(StopKey, EndsTheScanAheadOfAHostThatAsksForNoPaper) {
    MarkedScans host("ScanAhead=1, ScanAheadMaxPages=0");
    host.Feed({{1, 0}, {2, 0}, {3, 0}});
    PressStopBefore(host, "IMAGE", 1);
    EXPECT_EQ(host.ScanPage(), 0);
    platform::Advance(1000);
    EXPECT_EQ(host.ScanPage(), PixError::NoPage);
    EXPECT_EQ(host.SheetsOut(), "10");
}

TEST(StopKey, BehindTheEndOfAStackLeavesTheNextWhole) {
    const std::pair<const char*, void (*)(MarkedScans&)> ends[] = {
        {"no paper", [](MarkedScans& host) { host.ScanAll(); }},
        {"jam",
         [](MarkedScans& host) {
             host.scanner.SetFault({"IMAGE", platform::PaperJam});
             EXPECT_EQ(host.ScanPage(), PixError::Jam);
         }},
        {"dropped by the host", [](MarkedScans& host) {
             EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
             EXPECT_GE(host.Send(Message::ScanAheadClear), 0);
         }}};
    for (const char* const settings : KindsOfStack)
        for (const auto& [name, end] : ends) {
            SCOPED_TRACE(settings + std::string(", ") + name);
            MarkedScans host(settings);
            host.Feed({{1, 0}});
            end(host);
            host.scanner.ForgetCommands(); // nobody lets go of a side that has jammed or was dropped
            host.scanner.PressKeys({.stop = true});
            host.Feed({{2, 0}, {3, 0}, {4, 0}});
            while (host.AskForPaper() == ScanningHost::Paper) EXPECT_EQ(host.ScanPage(), 0);
            EXPECT_THAT(host.SheetsOut(), EndsWith("20 30 40"));
        }
}

TEST(Jam, ThatTheQuestionMeetsIsToldOnce) {
    MarkedScans host("ScanType=3");
    host.Feed({{1, 0}, {2, 0}});
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
    host.scanner.SetFault({"PANEL", platform::PaperJam});
    EXPECT_EQ(host.AskForPaper(), PixError::Jam);
    EXPECT_EQ(host.ScanNumbers(), "2f");
}
} // namespace
