// Scans through the module's entry, from the host's first message to the tray of the scanner
#include "tests/driver/scanning_host.h"
#include <atomic>
#include <thread>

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
    host.scanner.AddSheet(QuarteredSheet("1"));

    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.TakeCommands(), "TUR, POS 0, TUR, PANEL W, POS 1, POS 1, GETMODE 34");
    EXPECT_EQ(host.ScanPage(), 0);
    const std::vector<platform::CommandRecord> commands = host.scanner.Commands();
    EXPECT_EQ(host.TakeCommands(), "TUR, PANEL W, POS 1, POS 1, POS 1, TUR, UNITS, WINDOW, MODE 32, MODE 36, MODE 30, SCAN "
                                   "IMAGE x 60, TUR, POS 0, GETMODE 34");
    const auto window = std::ranges::find(commands, "WINDOW", &platform::CommandRecord::name);
    ASSERT_NE(window, commands.end());
    const std::vector<unsigned char> start(window->data.begin(), window->data.begin() + 38);
    EXPECT_EQ(start, (std::vector<unsigned char>{
        0, 0, 0, 0, 0, 0, 0, 0x2C, 0, 0, 0, 0xC8, 0, 0xC8, 0, 0, 0x08, 0xBE, 0, 0, 0, 0, 0, 0, 0x26, 0xBE, 0, 0, 0x36,
        0xCC, 0x80, 0x80, 0x80, 2, 8, 0, 0, 0x20}));

    EXPECT_EQ(host.page.data.size(), 3'864'714u);
    std::vector<long> blocks(59, 65'535);
    blocks.back() = 63'684;
    EXPECT_EQ(host.page.blocks, blocks);
    for (const auto& [id, value] : std::map<int, long>{{256, 1653}, {257, 2338}, {258, 8}, {259, 1}, {262, 0}, {266, 1},
                                                       {277, 1}, {282, 200}, {283, 200}, {1447, 0}, {1690, 0}, {1791, 0}})
        EXPECT_EQ(host.page.tags[id], value) << id;

    EXPECT_EQ(host.AskForPaper(), 1);
    EXPECT_EQ(host.SheetsOut(), "1");
    host.TakeCommands();
    host.End();
    EXPECT_EQ(host.TakeCommands(), "PANEL W");
}

struct Mode {
    const char* name;
    std::map<int, long> settings;
    long width, length; // of the pages
    std::vector<std::string> quarters; // of the pages of one sheet
};

constexpr int ScanAheadTag = 1293, ScanTypeTag = 1300, DataOrientationTag = 276;
constexpr long BothSides = 4;
constexpr char SmallPage[] = "A6 - 105 x 148 mm";

class Modes : public testing::TestWithParam<Mode> {};

TEST_P(Modes, GiveTheirPages) {
    ScanningHost host;
    const Mode& mode = GetParam();
    host.SetText(1294, "A4 - 210 x 297 mm");
    for (const auto& [id, value] : mode.settings) host.Set(id, value);
    host.SetResolution(100);
    for (const char* name : {"1", "2", "3"}) host.scanner.AddSheet(QuarteredSheet(name));

    const std::vector<DeliveredPage> pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 3 * mode.quarters.size());
    for (size_t i = 0; i < pages.size(); ++i) {
        DeliveredPage page = pages[i];
        EXPECT_EQ(page.tags[256], mode.width);
        EXPECT_EQ(page.tags[257], mode.length);
        ASSERT_EQ(page.data.size(), page.LineBytes() * mode.length) << i;
        EXPECT_EQ(page.Quarters(), mode.quarters[i % mode.quarters.size()]) << i;
    }
    EXPECT_EQ(host.SheetsOut(), "1 2 3");
}

INSTANTIATE_TEST_SUITE_P(Scan, Modes, testing::Values(
    Mode{"BlackAndWhite", {{277, 1}, {258, 1}}, 826, 1169, {"KWKW"}},
    Mode{"Grey", {{277, 1}, {258, 8}}, 826, 1169, {"KWKW"}},
    Mode{"Colour", {{277, 3}}, 826, 1169, {"RGBW"}},
    Mode{"BothSides", {{277, 3}, {ScanTypeTag, BothSides}}, 826, 1169, {"RGBW", "CMYK"}},
    Mode{"Ahead", {{277, 3}, {ScanAheadTag, 1}}, 826, 1169, {"RGBW"}},
    Mode{"BothSidesAhead", {{277, 3}, {ScanAheadTag, 1}, {ScanTypeTag, BothSides}}, 826, 1169, {"RGBW", "CMYK"}},
    Mode{"Landscape", {{277, 3}, {DataOrientationTag, 2}}, 1169, 826, {"GWRB"}},
    Mode{"UpsideDown", {{277, 3}, {DataOrientationTag, 3}}, 826, 1169, {"WBGR"}}),
    [](const auto& mode) { return std::string(mode.param.name); });

TEST(Scan, JpegOfTheScannerReachesTheHostAsItIs) {
    ScanningHost host;
    host.Set(277, 3);
    host.Set(259, 6);
    host.SetResolution(100);
    host.scanner.AddSheet(QuarteredSheet("1"));
    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.ScanPage(), 0);
    const std::vector<unsigned char>& data = host.page.data;
    ASSERT_GT(data.size(), 100u);
    EXPECT_EQ(host.page.tags[259], 6);
    EXPECT_EQ(std::vector(data.begin(), data.begin() + 3), (std::vector<unsigned char>{0xFF, 0xD8, 0xFF}));
    EXPECT_EQ(std::vector(data.end() - 2, data.end()), (std::vector<unsigned char>{0xFF, 0xD9}));
    const unsigned char frame[] = {0xFF, 0xC0};
    const auto size = std::search(data.begin(), data.end(), std::begin(frame), std::end(frame)) + 5;
    EXPECT_EQ(size[0] << 8 | size[1], host.page.tags[257]);
    EXPECT_EQ(size[2] << 8 | size[3], host.page.tags[256]);
}

// ---- Many sheets ----

std::string AddSheets(ScanningHost& host, int count) {
    std::string names;
    for (int i = 1; i <= count; ++i) {
        host.scanner.AddSheet({.name = std::to_string(i)});
        names += (names.empty() ? "" : " ") + std::to_string(i);
    }
    return names;
}

TEST(Scan, FiftySheetsAheadOfTheHost) {
    constexpr int Sheets = 50;
    ScanningHost host;
    host.Set(277, 1);
    host.Set(258, 8);
    host.SetResolution(100);
    host.SetText(1294, SmallPage);
    host.Set(ScanAheadTag, 1);
    for (int i = 1; i <= Sheets; ++i) {
        platform::Sheet sheet{.name = std::to_string(i)};
        const platform::Bitmap grey{1, 1, 1, {static_cast<unsigned char>(5 * i)}};
        sheet.pictures[0] = std::make_shared<platform::Bitmap>(grey);
        host.scanner.AddSheet(sheet);
    }
    std::vector<DeliveredPage> pages = host.ScanAll();
    ASSERT_EQ(pages.size(), size_t(Sheets));
    for (int i = 0; i < Sheets; ++i) {
        EXPECT_EQ(pages[i].data.size(), pages[i].LineBytes() * pages[i].tags[257]);
        EXPECT_EQ(255 - pages[i].data.at(pages[i].data.size() / 2), 5 * (i + 1)) << "sheet " << i + 1;
    }
    EXPECT_EQ(host.scanner.Ejected().size(), size_t(Sheets));
}

// ---- What the host does between its messages ----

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

// The host cancels while the scan thread is at its n-th command. Whatever the command: the host gets its answer, at most
// the sheet in the scanner is lost, and the next scan is as good as the first.
std::atomic<bool> hostCancels, cancelIsSeen;
long CancelWhenAsked() {
    if (!hostCancels) return 0;
    cancelIsSeen = true;
    cancelIsSeen.notify_all();
    return -4526;
}

TEST(Scan, CancelledAtAnyCommand) {
    ScanningHost host;
    host.Set(277, 1);
    host.Set(258, 1);
    host.SetResolution(100);
    host.Set(ScanAheadTag, 1);
    host.Set(ScanTypeTag, BothSides);
    host.SetText(1294, SmallPage);
    host.Set(1299, reinterpret_cast<long>(CancelWhenAsked));
    const std::thread::id hostThread = std::this_thread::get_id();
    bool isCancelled = true;
    int cancelled = 0;
    for (int moment = 1; isCancelled; ++moment) {
        platform::Advance(1000); // an empty feeder is remembered for a while
        AddSheets(host, 2);
        const size_t before = host.scanner.Ejected().size();
        hostCancels = cancelIsSeen = false;
        int count = 0;
        host.scanner.BeforeCommand([&](const std::string&) {
            if (std::this_thread::get_id() == hostThread || ++count != moment) return;
            hostCancels = true;
            cancelIsSeen.wait(false);
        });
        long result = 0;
        for (long answer = 2; result == 0 && (answer = host.AskForPaper()) != 1;) result = answer == 2 ? host.ScanPage() : answer;
        isCancelled = hostCancels.exchange(false);
        host.scanner.BeforeCommand(nullptr);
        EXPECT_EQ(result, isCancelled ? -4526 : 0) << "at command " << moment;
        cancelled += isCancelled;

        host.ScanAll();
        const auto sheets = host.scanner.Ejected();
        const auto isLost = [](const platform::EjectedSheet& sheet) { return sheet.end != platform::SheetEnd::Scanned; };
        EXPECT_EQ(sheets.size(), before + 2) << "at command " << moment;
        EXPECT_LE(std::count_if(sheets.begin() + before, sheets.end(), isLost), isCancelled ? 1 : 0) << "at command " << moment;
    }
    EXPECT_GT(cancelled, 20);
}

TEST(Scan, DriverEndedWhileItScansAhead) {
    for (const int pagesRead : {0, 1, 2}) {
        ScanningHost host;
        host.SetResolution(100);
        host.Set(ScanAheadTag, 1);
        AddSheets(host, 20);
        for (int i = 0; i < pagesRead; ++i) {
            EXPECT_EQ(host.AskForPaper(), 2);
            EXPECT_EQ(host.ScanPage(), 0);
        }
        EXPECT_EQ(host.AskForPaper(), 2);
        EXPECT_EQ(host.OpenPage(), 0);
        host.End();
        EXPECT_LT(host.scanner.Ejected().size(), 20u);
    }
}

TEST(Scan, PagesAheadAreDropped) {
    ScanningHost host;
    host.SetResolution(100);
    host.Set(ScanAheadTag, 1);
    AddSheets(host, 20);
    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_GE(host.Send(0x606), 0);
    const size_t dropped = host.scanner.Ejected().size();
    EXPECT_LT(dropped, 20u);
    EXPECT_EQ(host.ScanAll().size(), 20 - dropped);
}

// The sheets that have left the feeder are scanned to their end, the others stay in it.
TEST(Scan, StopKeyOfTheScanner) {
    ScanningHost host;
    host.SetResolution(100);
    host.Set(ScanAheadTag, 1);
    const std::string names = AddSheets(host, 30);
    EXPECT_EQ(host.AskForPaper(), 2);
    EXPECT_EQ(host.ScanPage(), 0);
    host.scanner.HoldKeys({.stop = true});
    platform::Advance(1000); // the panel is read once a second
    size_t pages = 1;
    for (; host.AskForPaper() == 2; ++pages) ASSERT_EQ(host.ScanPage(), 0);
    EXPECT_LT(pages, 30u);
    host.scanner.HoldKeys({});
    platform::Advance(1000);
    pages += host.ScanAll().size();
    EXPECT_EQ(pages, 30u);
    EXPECT_EQ(host.SheetsOut(), names);
}

TEST(Scan, TroubleWithThePaper) {
    const struct { platform::Fault fault; long code; const char* sheets; } cases[] = {
        {{"IMAGE", platform::PaperJam}, -4426, "1! 2"},
        {{"SCAN", platform::DoubleFeed}, -4619, "1! 2"},
        {{"WINDOW", platform::BadParameter}, -4408, "1? 2"},
        {{"POS 1", platform::CoverOpen}, -4429, "1! 2"}};
    for (const auto& [fault, code, sheets] : cases) {
        ScanningHost host;
        host.SetResolution(100);
        AddSheets(host, 2);
        host.scanner.SetFault(fault);
        long result = host.AskForPaper();
        if (result == 2) result = host.ScanPage();
        EXPECT_EQ(result, code);
        EXPECT_EQ(host.ScanAll().size(), 1u);
        EXPECT_EQ(host.SheetsOut(), sheets);
    }
}

} // namespace
