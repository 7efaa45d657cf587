// The host gets the printed sides of a stack, and only those
#include "tests/driver/rescan/marked_sheets.h"
#include <gmock/gmock.h>

namespace {
class BlankSkip : public EachKind {};
INSTANTIATE_TEST_SUITE_P(Scan, BlankSkip, EachKind::All(), EachKind::Name);

TEST_P(BlankSkip, GivesThePrintedSides) {
    MarkedScans host(With("TagBlankSkip=1"));
    host.Feed({{1, 0}, {0, 0}, {0, 2}, {3, 4}, {0, 0}});
    EXPECT_EQ(host.ScanNumbers(), "1f 2b 3f 4b");
    EXPECT_EQ(host.SheetsOut(), "10 00 02 34 00");
    EXPECT_EQ(host.Get("TagFeedCount"), 5);

    host.Set("ReverseScanType", 1);
    host.Feed({{0, 0}, {1, 2}, {3, 0}, {0, 4}});
    EXPECT_EQ(host.ScanNumbers(), "2b 1f 3f 4b");
}

TEST_P(BlankSkip, NeedsNoQuestionForPaper) {
    MarkedScans host(With("TagBlankSkip=1"));
    host.Feed({{0, 1}, {0, 0}, {2, 3}, {0, 0}});
    for (const int number : {1, 2, 3}) {
        ASSERT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(NumberOn(host.page), number);
    }
    EXPECT_EQ(host.ScanPage(), PixError::NoPage);
}

TEST(BlankSkips, DustIsNotPrintUnlessTheHostSaysSo) {
    platform::Sheet dusty = MarkedSheet(0, 0);
    auto picture = std::make_shared<platform::Bitmap>(
        DrawPaper({.print = [](double, double) { return CrookedPaper::White; }}, 100));
    for (size_t at = 0; at < picture->pixels.size(); at += 997) picture->pixels[at] = 0;
    dusty.pictures[0] = picture;
    for (const ImageKindOfScan& kind : {Plain, Grey}) {
        MarkedScans host(kind.settings + std::string(", TagBlankSkip=1"));
        host.scanner.AddSheet(dusty);
        EXPECT_EQ(host.AskForPaper(), ScanningHost::NoPaper);
        host.SetRational("BlankSkipSlice", 200, 1000);
        host.Feed({{8, 0}});
        EXPECT_EQ(host.ScanNumbers(), "") << "a bar is less than a fifth";
    }
}

TEST(BlankSkips, NothingIsSkippedInDuplex) {
    MarkedScans host("TagBlankSkip=1, ScanType=4");
    host.Feed({{0, 1}});
    EXPECT_EQ(host.ScanNumbers(), "0f 1b");
}

TEST(BlankSkips, ReverseImageDoesNotChangeWhatIsBlank) {
    for (const char* const others : {"Margin=1", "TagAutoSize=1", "FilterTextEnhanced=1"}) {
        SCOPED_TRACE(others);
        MarkedScans host("TagBlankSkip=1, " + std::string(others));
        host.BecomeTwainHost();
        host.Set("TransparencyType", 1);
        host.Feed({{0, 5}});
        const std::vector<DeliveredPage> pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u);
        const platform::Bitmap picture = PictureOf(pages[0]);
        EXPECT_EQ(picture.pixels[size_t(picture.width) * 100 + 100], 255) << "the bar";
        EXPECT_EQ(picture.pixels[size_t(picture.width) * 300 + 100], 0) << "the paper";
    }
}

TEST(BlankSkips, EachPageHasTheTextOfItsOwnSheet) {
    for (const ImageKindOfScan& kind : {Plain, Grey}) {
        MarkedScans host(kind.settings + std::string(", TagBlankSkip=1"));
        host.SetText("EndorserString", "No <C1>");
        host.Set("EndorserIncStart", 1);
        host.Feed({{0, 0}, {0, 1}, {2, 0}});
        std::vector<std::string> texts;
        for (const DeliveredPage& page : host.ScanAll()) texts.push_back(page.Text("LastPageEndorser"));
        EXPECT_THAT(texts, testing::ElementsAre("No 2", "No 3")) << kind.name;
    }
}

// The back waits in the scanner while the host has the front.
TEST(BlankSkips, StopKeyLetsTheSheetEnd) {
    for (const ImageKindOfScan& kind : {Plain, Grey}) {
        SCOPED_TRACE(kind.name);
        MarkedScans host(kind.settings + std::string(", TagBlankSkip=1"));
        host.Feed({{1, 2}, {0, 0}, {0, 0}, {3, 0}});
        host.scanner.BeforeCommand([&, isPressed = std::make_shared<bool>()](const std::string& name) {
            if (name == "IMAGE" && !std::exchange(*isPressed, true)) host.scanner.PressKeys({.stop = true});
        });
        EXPECT_EQ(host.ScanNumbers(), "1f 2b");
        std::string rest;
        for (int scans = 0; scans < 3; ++scans) {
            host.Feed({});
            rest += host.ScanNumbers();
        }
        EXPECT_EQ(rest, "3f");
    }
}

TEST(BlankSkips, CancelAmongBlankSheetsEndsOnlyItsOwnScan) {
    MarkedScans host("TagBlankSkip=1");
    host.Feed({{1, 0}, {0, 0}, {3, 0}});
    ASSERT_EQ(host.ScanPage(), 0); // a stop holds for a while after a page
    host.scanner.BeforeCommand([&](const std::string& name) {
        if (name == "IMAGE") host.Inside().SetScanCancel();
    });
    EXPECT_EQ(host.ScanPage(), PixError::Cancelled);
    host.scanner.BeforeCommand({});
    EXPECT_EQ(host.ScanNumbers(), "3f");
}

// Each scan ends with a whole sheet, and blank sides that use up its batch are not taken for an empty feeder.
TEST(BlankSkips, PageLimitOfAScanAheadEndsNeitherSheetNorStack) {
    for (const ImageKindOfScan& kind : {Plain, Grey})
        for (const auto& [limit, scans] : {std::pair(1, 8), {2, 8}, {3, 4}, {5, 3}}) {
            SCOPED_TRACE(kind.name + std::to_string(limit));
            MarkedScans host(kind.settings + std::string(", TagBlankSkip=1, ScanAhead=1"));
            host.Set("ScanAheadMaxPages", limit);
            host.Feed({{0, 0}, {1, 2}, {3, 4}, {5, 0}, {0, 0}, {0, 0}, {6, 0}, {7, 8}});
            EXPECT_EQ(host.ScanNumbers(), "1f 2b 3f 4b 5f 6f 7f 8b");
            EXPECT_EQ(host.Count("SCAN"), scans);
        }
}

TEST(BlankSkips, JamIsToldThatShowsWhenThePrintedTextIsRead) {
    MarkedScans host("TagBlankSkip=1");
    host.SetText("EndorserString", "No <C1>");
    host.Feed({{1, 2}});
    host.scanner.SetFault({"PRINTED", platform::PaperJam});
    EXPECT_EQ(host.AskForPaper(), PixError::Jam);
}

TEST(BlankSkips, JamTakesTheWaitingBackWithIt) {
    for (const ImageKindOfScan& kind : {Plain, Grey}) {
        MarkedScans host(kind.settings + std::string(", TagBlankSkip=1"));
        host.Feed({{1, 2}, {3, 4}});
        ASSERT_EQ(host.ScanPage(), 0);
        host.scanner.SetFault({"IMAGE", platform::PaperJam});
        EXPECT_EQ(host.ScanPage(), PixError::Jam);
        host.scanner.ForgetCommands();
        EXPECT_EQ(host.ScanNumbers(), "3f 4b");
        EXPECT_EQ(host.SheetsOut(), "12! 34");
    }
}

// The news meets a command whose errors count for nothing. The next sheet was then fed in the place of the lost one.
TEST(BlankSkips, ScannerThatWasSwitchedOffHasLostTheBack) {
    MarkedScans host("TagBlankSkip=1, BitsPerSample=8");
    host.Feed({{1, 2}, {3, 4}});
    ASSERT_EQ(host.ScanPage(), 0);
    host.scanner.SetFault({"TUR", platform::UnitAttention});
    EXPECT_EQ(host.ScanPage(), PixError::NotReady);
    host.scanner.ForgetCommands();
    EXPECT_EQ(host.ScanNumbers(), "3f 4b");
}
} // namespace
