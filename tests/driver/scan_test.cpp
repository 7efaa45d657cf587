// Scans through the module's entry, from the host's first message to the tray of the scanner
#include "tests/driver/scanning_host.h"

namespace {

// The first page of a stack, with every figure and every command
TEST(Scan, OnePage) {
    ScanningHost host;
    host.Set(277, 1);
    host.Set(258, 8);
    host.Set(259, 1);
    host.SetResolution(200);
    host.SetText(1294, "A4 - 210 x 297 mm");
    host.Set(1300, 3);
    EXPECT_EQ(host.Get(256), 1653);
    EXPECT_EQ(host.Get(257), 2338);
    host.TakeCommands();
    host.scanner.AddSheet({.name = "1"});

    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.TakeCommands(), "TUR, POS 0, TUR, PANEL W, POS 1, POS 1, GETMODE 34");
    EXPECT_EQ(host.ScanPage(), 0);
    const std::vector<platform::CommandRecord> commands = host.scanner.Commands();
    EXPECT_EQ(host.TakeCommands(),
              "TUR, PANEL W, POS 1, POS 1, POS 1, TUR, UNITS, WINDOW, MODE 32, MODE 36, MODE 30, SCAN "
              "IMAGE x 60, TUR, POS 0, GETMODE 34");
    const auto window = std::ranges::find(commands, "WINDOW", &platform::CommandRecord::name);
    ASSERT_NE(window, commands.end());
    const std::vector<unsigned char> start(window->data.begin(), window->data.begin() + 38);
    EXPECT_EQ(start, (std::vector<unsigned char>{
        0, 0, 0, 0, 0, 0, 0, 0x2C, 0, 0, 0, 0xC8, 0, 0xC8, 0, 0, 0x08, 0xBE, 0, 0, 0, 0, 0, 0, 0x26, 0xBE, 0, 0, 0x36,
        0xCC, 0x80, 0x80, 0x80, 2, 8, 0, 0, 0x20}));

    EXPECT_EQ(host.page.data.size(), 3'864'714u);
    std::vector<int> blocks(59, 65'535);
    blocks.back() = 63'684;
    EXPECT_EQ(host.page.blocks, blocks);
    const std::pair<int, int> told[] = {{256, 1653}, {257, 2338}, {258, 8},   {259, 1},  {262, 0},  {266, 1},
                                         {277, 1},    {282, 200},  {283, 200}, {1447, 0}, {1690, 0}, {1791, 0}};
    for (const auto& [id, value] : told)
        EXPECT_EQ(host.page.tags[id], value) << id;

    EXPECT_EQ(host.AskForPaper(), 1);
    EXPECT_EQ(host.SheetsOut(), "1");
    host.TakeCommands();
    host.End();
    EXPECT_EQ(host.TakeCommands(), "PANEL W");
}

constexpr int ScanAheadTag = 1293, ScanTypeTag = 1300;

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
    EXPECT_EQ(host.AskForPaper(), 2);
    host.Set(277, 3);
    host.SetResolution(150);
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.page.tags[277], 3);
    EXPECT_EQ(host.page.tags[282], 150);
    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.AskForPaper(), 2); // it may ask as often as it likes
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.AskForPaper(), 1);
    EXPECT_EQ(host.SheetsOut(), "1 2");
}

TEST(Scan, AskingForADocumentLosesNoSheet) {
    constexpr int DocumentDetected = 1837;
    for (const int ahead : {0, 1}) {
        ScanningHost host;
        host.SetResolution(100);
        host.Set(ScanAheadTag, ahead);
        EXPECT_EQ(host.Get(DocumentDetected), 0);
        const std::string names = AddSheets(host, 3);
        EXPECT_EQ(host.Get(DocumentDetected), 1);
        int pages = 0;
        for (; host.AskForPaper() == 2; ++pages) {
            EXPECT_EQ(host.OpenPage(), 0);
            host.Get(DocumentDetected);
            EXPECT_EQ(host.ReadData(), 0);
            host.Get(DocumentDetected);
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
    host.Set(ScanAheadTag, 1);
    const int width = host.Get(256), length = host.Get(257);
    AddSheets(host, 8); // more than are scanned without the host
    for (int page = 0; page < 8; ++page) {
        EXPECT_EQ(host.AskForPaper(), 2);
        EXPECT_EQ(host.ScanPage(), 0);
        EXPECT_EQ(host.page.tags[282], 100);
        EXPECT_EQ(host.page.data.size(), host.page.LineBytes() * length);
        host.SetText(1294, page % 2 ? "A4 - 210 x 297 mm" : "A5 - 148 x 210 mm");
        host.SetResolution(page % 2 ? 200 : 150);
        EXPECT_NE(host.Get(256), width);
    }
    EXPECT_EQ(host.AskForPaper(), 1);
    platform::Advance(3000); // an empty feeder is remembered
    AddSheets(host, 1);
    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.page.tags[282], 200);
}

TEST(Scan, OtherWaysOfFeedingAndOtherHosts) {
    constexpr int ManualFeed = 2140;
    constexpr int ByHand = 1, Automatic = 3, OneSide = 3, BothSides = 4;
    const struct { int feeding, sides; bool isTwain; } cases[] = {
        {0, BothSides, true}, {ByHand, OneSide, false}, {Automatic, OneSide, false}, {Automatic, BothSides, true}};
    for (const auto& [feeding, sides, isTwain] : cases) {
        SCOPED_TRACE(testing::Message() << "feeding " << feeding << ", TWAIN " << isTwain);
        ScanningHost host;
        int info = 0;
        if (isTwain) host.Send(0x315, 277, &info); // only they ask for it
        host.SetResolution(100);
        host.Set(ScanTypeTag, sides);
        host.Set(ManualFeed, feeding);
        AddSheets(host, 2);
        EXPECT_EQ(host.ScanAll().size(), sides == BothSides ? 4u : 2u);
        EXPECT_EQ(host.SheetsOut(), "1 2");
    }
}

TEST(Scan, TheManualFeedKeyCountsAgainWhenTheScanHasEnded) {
    constexpr int ManualFeed = 0x1061;
    ScanningHost host;
    AddSheets(host, 1);
    EXPECT_EQ(host.ScanPage(), 0);
    host.scanner.HoldKeys({.manualFeed = true});
    for (int tries = 0; tries < 100 && host.Get(ManualFeed) == 0; ++tries) { // its last thread may still be ending
        std::this_thread::sleep_for(std::chrono::milliseconds(tries));
        host.Get(256);
    }
    EXPECT_EQ(host.Get(ManualFeed), 1);
}

TEST(Scan, AnotherDriverOfTheHostLeavesTheSheetAlone) {
    ScanningHost host;
    host.SetResolution(100);
    AddSheets(host, 2);
    EXPECT_EQ(host.AskForPaper(), 2);
    ModuleRecord other{PixMain};
    PixMain(nullptr, 0x510, 0, reinterpret_cast<intptr_t>(&other));
    EXPECT_EQ(PixMain(other.instance, 0x520, 0, 0), 0);
    EXPECT_EQ(host.ScanPage(), 0);
    PixMain(other.instance, 0x530, 0, 0);
    EXPECT_EQ(host.ScanAll().size(), 1u);
    EXPECT_EQ(host.SheetsOut(), "1 2");
}

// Of the sheets that have left the feeder none goes into the tray unscanned; the others stay where they are.
TEST(Scan, StopKeyOfTheScanner) {
    for (const int ahead : {0, 1}) {
        ScanningHost host;
        host.SetResolution(100);
        host.Set(ScanAheadTag, ahead);
        const std::string names = AddSheets(host, 20);
        size_t pages = 0;
        const auto scanAll = [&] {
            platform::Advance(1000); // the panel is read once a second, and an empty feeder is remembered
            for (; host.AskForPaper() == 2; ++pages) ASSERT_EQ(host.ScanPage(), 0);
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
