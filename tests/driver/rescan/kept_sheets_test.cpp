// Sheets that the scanner keeps and sends again: smoothing, two windows a side, sides that differ
#include "driver/scan/block_lines.h"
#include "driver/scan/rescan/page_notices.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scan/rescan/window_walk.h"
#include "driver/scan/whole_page.h"
#include "tests/drawn_sheets.h"
#include "tests/driver/rescan/marked_sheets.h"
#include "tests/driver/started_driver.h"

namespace {
using testing::ElementsAre;

// "1f 8x100": the number on it, its side, bits a pixel or JPEG, resolution
std::string Describe(const std::vector<DeliveredPage>& pages) {
    std::string text;
    for (const DeliveredPage& page : pages) {
        EXPECT_NEAR(Millimetres(page, "ImageWidth"), 105, 0.3);
        EXPECT_NEAR(Millimetres(page, "ImageLength"), 148, 0.3);
        const std::string depth = std::to_string(page.Tag("BitsPerSample") * page.Tag("SamplesPerPixel"));
        text += (text.empty() ? "" : ", ") + std::to_string(NumberOn(page)) + "fb"[page.Tag("LastPageSide")] + " " +
                (page.Tag("Compression") == Jpeg ? "J" : depth) + "x" + std::to_string(page.Tag("XResolution"));
    }
    return text;
}

// "24x300": what the first SET WINDOW asks the scanner to keep
std::string KeptForm(platform::Scanner& scanner) {
    const auto commands = scanner.Commands();
    const auto& window = std::ranges::find(commands, "WINDOW", &platform::CommandRecord::name)->data;
    constexpr int Resolution = 10, Composition = 33, Bits = 34, Rgb = 5;
    return std::to_string(window[Bits] * (window[Composition] == Rgb ? 3 : 1)) + "x" +
           std::to_string(window[Resolution] << 8 | window[Resolution + 1]);
}

TEST(KeptSheets, GiveEachImageFromOnePass) {
    const struct {
        const char *settings, *kept, *pages;
    } jobs[] = {
        {"BitsPerSample=8, FilterEnhancedColor=1", "8x300", "1f 8x100, 3f 8x100"},
        {"SamplesPerPixel=3, FilterEnhancedColor=1, ScanType=4, ReverseScanType=1", "24x300",
         "2b 24x100, 1f 24x100, 4b 24x100, 3f 24x100"},
        {"ScanType=4, Window=-1, BitsPerSample=8, Compression=6, XResolution=150", "8x300",
         "1f 1x100, 2b Jx150, 3f 1x100, 4b Jx150"},
        {"WindowCountFront=2, Window=2, SamplesPerPixel=3, XResolution=100, Window=1, XResolution=400", "24x600",
         "1f 1x400, 1f 24x100, 3f 1x400, 3f 24x100"},
        {"ScanType=4, WindowCountFront=2, WindowCountBack=2, Window=2, BitsPerSample=8, XResolution=150, "
         "Window=-2, SamplesPerPixel=3, XResolution=100",
         "24x300", "1f 1x100, 1f 8x150, 2b 1x100, 2b 24x100, 3f 1x100, 3f 8x150, 4b 1x100, 4b 24x100"},
        {"ScanType=4, WindowCountBack=2, Window=-2, BitsPerSample=8, XResolution=100, TagAutoSize=1", "8x300",
         "1f 1x100, 2b 1x100, 2b 8x100, 3f 1x100, 4b 1x100, 4b 8x100"},
    };
    for (const auto& job : jobs)
        for (const bool isAhead : {false, true}) {
            SCOPED_TRACE(job.settings + std::string(isAhead ? ", ahead" : ""));
            MarkedScans host(job.settings);
            host.Set("ScanAhead", isAhead);
            host.Feed({{1, 2}, {3, 4}});
            EXPECT_EQ(Describe(host.ScanAll()), job.pages);
            EXPECT_EQ(KeptForm(host.scanner), job.kept);
            EXPECT_EQ(host.Count("SCAN"), isAhead ? 1 : 2);
            EXPECT_EQ(host.Get("TagFeedCount"), 2);
            EXPECT_EQ(host.Get("TagScannedPageCount"), host.Count("DISCARD"));
        }
}

TEST(KeptSheets, TheirCommands) {
    MarkedScans host("BitsPerSample=8, FilterEnhancedColor=1, ScanType=4");
    host.Feed({{1, 2}});
    host.ScanAll();
    EXPECT_THAT(host.TakeCommands(),
                testing::HasSubstr("UNITS, MODE 32, MODE 36, MODE 30, WINDOW, WINDOW, SCAN, POS 1, POS 1, "
                                   "MODE 32, MODE 36, WINDOW, RESCAN IMAGE x 4, DISCARD, "
                                   "MODE 32, MODE 36, WINDOW, RESCAN IMAGE x 4, DISCARD, TUR, POS 0"));
}

// It was scanned together with the front, which takes two forms or is out already.
TEST(KeptSheets, GiveTheBackOnceInItsOwnWindow) {
    const struct {
        bool isFrontOut;
        const char *change, *pages;
    } cases[] = {
        {false, "WindowCountFront=2, Window=2, XResolution=150", "1f 8x100, 1f 8x150, 2b 8x100, 3f 8x100, 3f 8x150"},
        {true, "WindowCountFront=2, Window=2, XResolution=150", "2b 8x100, 3f 8x100, 3f 8x150"},
        {true, "ScanType=4, Window=-1, XResolution=150", "2b 8x150, 3f 8x100, 4b 8x150"}};
    for (const auto& [isFrontOut, change, pages] : cases) {
        MarkedScans host("TagBlankSkip=1, BitsPerSample=8");
        host.Feed({{1, 2}, {3, 4}});
        EXPECT_EQ(isFrontOut ? host.ScanPage() : host.AskForPaper(), isFrontOut ? 0 : host.Paper);
        host.SetNumbers(change);
        host.Set("Window", 0);
        EXPECT_EQ(Describe(host.ScanAll()), pages) << isFrontOut << change;
    }
}

// The sheet waits, larger than its page, while the host chooses deskew, which looks for the paper around the page.
TEST(KeptSheets, LoseNothingToDeskewThatIsChosenLate) {
    for (int turn = 1; turn <= 4; ++turn) {
        ScanningHost host;
        host.Choose("BitsPerSample=8, XResolution=100, PageSize=A6, TagBlankSkip=1");
        host.Set("DataOrientation", turn);
        host.scanner.AddSheet(SheetOf("A5", DrawnSide(148, 210).Black(40, 2, 70, 5).Text(20)));
        ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper);
        host.Set("Deskew", 1);
        ASSERT_EQ(host.ScanPage(), 0);
        const platform::Bitmap page = PictureOf(host.page);
        constexpr int Top = 18; // 4.5 mm
        const int middle = page.width / 2, centre = page.height / 2;
        const std::pair<int, int> mark[] = {
            {middle, Top}, {Top, centre}, {middle, page.height - Top}, {page.width - Top, centre}};
        EXPECT_TRUE(IsDark(page, mark[turn - 1].first, mark[turn - 1].second)) << turn;
    }
}

// ---- What no setting of these models reaches ----

struct Unreached : StartedDriver {
    Unreached() {
        driver.PageSize = "A6 - 105 x 148 mm";
        driver.XResolution = 100;
        driver.ScanType = ScanTypeC::Duplex;
        scanner.AddSheet(MarkedSheet(1, 2));
        driver.RefreshSide();
    }
};

TEST_F(Unreached, CommonScanModeKeepsTheSheetToo) {
    EXPECT_FALSE(ReScanNotice(driver, Notice::Thumbnail)) << "nothing is analysed";
    driver.m_ReSampling = ReSampling::On;
    ReScanScanAhead(driver, {.lBps = 8});
    EXPECT_THAT(scanner.CommandNames(), testing::EndsWith("UNITS, MODE 32, MODE 36, MODE 30, WINDOW, WINDOW, SCAN"));
    const AreaPixels sheet = GetDetectedSize(driver);
    EXPECT_EQ(sheet, (AreaPixels{393, 0, 413, 583}));

    scanner.ForgetCommands();
    driver.AllReset(bParameterSet, 0);
    driver.TagAutoSize = 1;
    EXPECT_TRUE(ReScanNotice(driver, Notice::Thumbnail));
    EXPECT_EQ(scanner.CommandNames(), "MODE 36, WINDOW, RESCAN");
}

TEST_F(Unreached, WalkThroughTheWindowsOfBothSides) {
    driver.WindowCountFront = 2;
    driver.WindowCountBack = 2;
    driver.Window = 1;
    std::vector<int> windows;
    for (const bool front : {true, true, false, false}) {
        driver.m_bKor_Front = front;
        PrepareMultiScan(driver);
        NextMultiScanWindow(driver);
        windows.push_back(driver.Window);
    }
    EXPECT_THAT(windows, ElementsAre(2, -1, -2, 1));
}

TEST_F(Unreached, BothSidesJoinToASpread) {
    driver.BitsPerSample = 8;
    const int width = driver.ImageWidth, length = driver.ImageLength;
    for (const bool front : {true, false}) {
        const std::vector<unsigned char> bytes(size_t(width) * length, front ? 10 : 20);
        driver.BufferOf(front).Write(bytes.data(), bytes.size(), true);
    }
    CopyPageToScanData(driver);
    const CImageInfo& spread = *driver.BufferOf(true).pPage;
    EXPECT_EQ(spread.GetWidth(), 2 * width);
    EXPECT_EQ(std::pair(spread.GetByte(width - 1, 0), spread.GetByte(width, length - 1)), std::pair(10, 20));
    EXPECT_FALSE(driver.BufferOf(false).pPage);
}

TEST(BlockLines, AreCutAndConvertedInPlace) {
    const auto after = [](std::string_view bytes, auto change) {
        SDKMsgDataC data(bytes.size());
        std::ranges::copy(bytes, data.GetData().begin());
        change(data);
        return std::string(data.GetData().begin(), data.GetData().end());
    };
    const auto cropTo = [](int width) {
        return [width](SDKMsgDataC& data) { CropBufferLines(data, {.dwLineBytes = 6}, width); };
    };
    EXPECT_EQ(after("abcdefghijkl", cropTo(3)), "abcdghij");
    EXPECT_EQ(after("abcdefghijkl", cropTo(5)), "abcdefghijkl") << "wider than its lines";
    EXPECT_EQ(after({"\xFF\xC0\x00\x40", 4}, ConvertSampleData), std::string("\xFF\x00", 2));
}
} // namespace
