// Scans through the module's entry, from the host's first message to the tray of the scanner
#include "tests/driver/scanning_host.h"

namespace {

// The first page of a stack, with every figure and every command
TEST(Scan, OnePage) {
    ScanningHost host;
    host.Set("SamplesPerPixel", 1);
    host.Set("BitsPerSample", 8);
    host.Set("Compression", 1);
    host.SetResolution(200);
    host.SetText("PageSize", "A4 - 210 x 297 mm");
    host.Set("ScanType", 3);
    EXPECT_EQ(host.Get("ImageWidth"), 1653);
    EXPECT_EQ(host.Get("ImageLength"), 2338);
    host.TakeCommands();
    host.scanner.AddSheet({.name = "1"});

    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
    EXPECT_EQ(host.TakeCommands(), "TUR, POS 0, TUR, PANEL W, POS 1, POS 1, GETMODE 34");
    EXPECT_EQ(host.ScanPage(), 0);
    const std::vector<platform::CommandRecord> commands = host.scanner.Commands();
    EXPECT_EQ(host.TakeCommands(),
              "TUR, PANEL W, POS 1, POS 1, POS 1, TUR, UNITS, WINDOW, MODE 32, MODE 36, MODE 30, SCAN "
              "IMAGE x 60, TUR, POS 0, GETMODE 34");
    const auto window = std::ranges::find(commands, "WINDOW", &platform::CommandRecord::name);
    ASSERT_NE(window, commands.end());
    const std::vector<unsigned char> start(window->data.begin(), window->data.begin() + 38);
    EXPECT_EQ(start, (std::vector<unsigned char>{0,    0, 0,    0,    0,    0,    0,    0x2C, 0, 0, 0, 0xC8, 0,
                                                 0xC8, 0, 0,    0x08, 0xBE, 0,    0,    0,    0, 0, 0, 0x26, 0xBE,
                                                 0,    0, 0x36, 0xCC, 0x80, 0x80, 0x80, 2,    8, 0, 0, 0x20}));

    EXPECT_EQ(host.page.data.size(), 3'864'714u);
    std::vector<int> blocks(59, 65'535);
    blocks.back() = 63'684;
    EXPECT_EQ(host.page.blocks, blocks);
    const std::pair<const char*, int> told[] = {{"ImageWidth", 1653},   {"ImageLength", 2338}, {"BitsPerSample", 8},
                                                {"Compression", 1},     {"PhotoMetric", 0},    {"FillOrder", 1},
                                                {"SamplesPerPixel", 1}, {"XResolution", 200},  {"YResolution", 200},
                                                {"DetectJobSep", 0},    {"Window", 0},         {"LastPageSide", 0}};
    for (const auto& [name, value] : told) EXPECT_EQ(host.page.Tag(name), value) << name;

    EXPECT_EQ(host.AskForPaper(), ScanningHost::NoPaper);
    EXPECT_EQ(host.SheetsOut(), "1");
    host.TakeCommands();
    host.End();
    EXPECT_EQ(host.TakeCommands(), "PANEL W");
}

std::string AddSheets(ScanningHost& host, int count) {
    std::string names;
    for (int i = 1; i <= count; ++i) {
        host.scanner.AddSheet({.name = std::to_string(i)});
        names += (names.empty() ? "" : " ") + std::to_string(i);
    }
    return names;
}

TEST(Scan, SettingsChangedAfterTheQuestionForPaperAreForTheLoadedSheet) {
    ScanningHost host;
    AddSheets(host, 2);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
    host.Set("SamplesPerPixel", 3);
    host.SetResolution(150);
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.page.Tag("SamplesPerPixel"), 3);
    EXPECT_EQ(host.page.Tag("XResolution"), 150);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper); // it may ask as often as it likes
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::NoPaper);
    EXPECT_EQ(host.SheetsOut(), "1 2");
}

TEST(Scan, AskingForADocumentLosesNoSheet) {
    for (const int ahead : {0, 1}) {
        ScanningHost host;
        host.SetResolution(100);
        host.Set("ScanAhead", ahead);
        EXPECT_EQ(host.Get("DocumentDetected"), 0);
        const std::string names = AddSheets(host, 3);
        EXPECT_EQ(host.Get("DocumentDetected"), 1);
        int pages = 0;
        for (; host.AskForPaper() == ScanningHost::Paper; ++pages) {
            EXPECT_EQ(host.OpenPage(), 0);
            host.Get("DocumentDetected");
            EXPECT_EQ(host.ReadData(), 0);
            host.Get("DocumentDetected");
            host.ClosePage();
        }
        EXPECT_EQ(pages, 3);
        EXPECT_EQ(host.SheetsOut(), names);
    }
}

// The host may read and change settings while sheets are scanned ahead.
TEST(ScanThreads, KeepTheSettingsThatTheScanBeganWith) {
    ScanningHost host;
    host.SetResolution(100);
    host.Set("ScanAhead", 1);
    const int width = host.Get("ImageWidth"), length = host.Get("ImageLength");
    AddSheets(host, 8); // more than are scanned without the host
    for (int page = 0; page < 8; ++page) {
        EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(host.page.Tag("XResolution"), 100);
        EXPECT_EQ(host.page.data.size(), host.page.LineBytes() * length);
        host.SetText("PageSize", page % 2 ? "A4 - 210 x 297 mm" : "A5 - 148 x 210 mm");
        host.SetResolution(page % 2 ? 200 : 150);
        EXPECT_NE(host.Get("ImageWidth"), width);
    }
    EXPECT_EQ(host.AskForPaper(), ScanningHost::NoPaper);
    platform::Advance(3000); // an empty feeder is remembered
    AddSheets(host, 1);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.page.Tag("XResolution"), 200);
}

TEST(Scan, OtherWaysOfFeedingAndOtherHosts) {
    constexpr int ByHand = 1, Automatic = 3, OneSide = 3, BothSides = 4;
    const struct {
        int feeding, sides;
        bool isTwain;
    } cases[] = {
        {0, BothSides, true}, {ByHand, OneSide, false}, {Automatic, OneSide, false}, {Automatic, BothSides, true}};
    for (const auto& [feeding, sides, isTwain] : cases) {
        SCOPED_TRACE(testing::Message() << "feeding " << feeding << ", TWAIN " << isTwain);
        ScanningHost host;
        if (isTwain) host.BecomeTwainHost();
        host.SetResolution(100);
        host.Set("ScanType", sides);
        host.Set("ManualFeedEx", feeding);
        AddSheets(host, 2);
        EXPECT_EQ(host.ScanAll().size(), sides == BothSides ? 4u : 2u);
        EXPECT_EQ(host.SheetsOut(), "1 2");
    }
}

TEST(Scan, TheManualFeedKeyCountsAgainWhenTheScanHasEnded) {
    ScanningHost host;
    AddSheets(host, 1);
    EXPECT_EQ(host.ScanPage(), 0);
    host.scanner.HoldKeys({.manualFeed = true});
    for (int tries = 0; tries < 100 && host.Get("ManualFeedEx") == 0; ++tries) { // its last thread may still be ending
        std::this_thread::sleep_for(std::chrono::milliseconds(tries));
        host.Get("ImageWidth");
    }
    EXPECT_EQ(host.Get("ManualFeedEx"), 1);
}

TEST(Scan, AnotherDriverOfTheHostLeavesTheSheetAlone) {
    ScanningHost host;
    host.SetResolution(100);
    AddSheets(host, 2);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper);
    LinkedDriver other;
    EXPECT_EQ(other.Send(Message::StartDriver), 0);
    EXPECT_EQ(host.ScanPage(), 0);
    other.End();
    EXPECT_EQ(host.ScanAll().size(), 1u);
    EXPECT_EQ(host.SheetsOut(), "1 2");
}

// Of the sheets that have left the feeder none goes into the tray unscanned; the others stay where they are.
TEST(Scan, StopKeyOfTheScanner) {
    for (const int ahead : {0, 1}) {
        ScanningHost host;
        host.SetResolution(100);
        host.Set("ScanAhead", ahead);
        const std::string names = AddSheets(host, 20);
        size_t pages = 0;
        const auto scanAll = [&] {
            platform::Advance(1000); // the panel is read once a second, and an empty feeder is remembered
            for (; host.AskForPaper() == ScanningHost::Paper; ++pages) ASSERT_EQ(host.ScanPage(), 0);
        };
        host.scanner.HoldKeys({.stop = true});
        scanAll();
        EXPECT_LT(pages, 20u);
        host.scanner.HoldKeys({});
        for (int questions = 0; questions < 3; ++questions) scanAll(); // the stop also answers the next one or two
        EXPECT_EQ(pages, 20u);
        EXPECT_EQ(host.SheetsOut(), names);
    }
}

} // namespace
