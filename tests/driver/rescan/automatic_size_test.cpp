// Each sheet of a mixed stack comes in its own size
#include "tests/driver/rescan/marked_sheets.h"
#include <gmock/gmock.h>

namespace {
constexpr double ByScanner = 0.3, ByImage = 1.5; // millimetres that a size may be off
const CrookedPaper Small{.width = 60, .length = 75}, Wide{.width = 91, .length = 55};

CrookedPaper OnGround(CrookedPaper paper, double ground, double degrees = 0) {
    paper.ground = ground;
    paper.degrees = degrees;
    return paper;
}

void ExpectSize(const DeliveredPage& page, double width, double length, double within) {
    EXPECT_NEAR(Millimetres(page, "ImageWidth"), width, within);
    EXPECT_NEAR(Millimetres(page, "ImageLength"), length, within);
}

// Both sides of a small sheet and a wide one
void ExpectMixedStack(MarkedScans& host, double within, double margin = 0) {
    const std::vector<DeliveredPage> pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 4u);
    for (int index = 0; index < 4; ++index) {
        SCOPED_TRACE(index);
        const CrookedPaper& paper = index < 2 ? Small : Wide;
        ExpectSize(pages[index], paper.width + 2 * margin, paper.length + 2 * margin, within);
        EXPECT_EQ(NumberOn(pages[index], margin), index + 1);
    }
}

void FeedMixedStack(MarkedScans& host, double ground = 0, double degrees = 0) {
    platform::Sheet shifted = MarkedSheet(3, 4, OnGround(Wide, ground, -degrees));
    shifted.shift = platform::UnitsFromMillimetres(-31);
    host.scanner.AddSheet(MarkedSheet(1, 2, OnGround(Small, ground, degrees)));
    host.scanner.AddSheet(shifted);
}

class AutomaticSize : public EachKind {};
INSTANTIATE_TEST_SUITE_P(Scan, AutomaticSize, EachKind::All(), EachKind::Name);

TEST_P(AutomaticSize, ByTheScanner) {
    MarkedScans host(With("XResolution=150, ScanType=4, TagAutoSize=1"));
    FeedMixedStack(host);
    ExpectMixedStack(host, ByScanner);
    EXPECT_EQ(host.Count("RESCAN"), std::get<0>(GetParam()).name == Plain.name ? 0 : 4);
}

TEST_P(AutomaticSize, HostThatAsksGetsTheSizeOfItsPageHoweverFarTheScanIs) {
    MarkedScans host(With("XResolution=150, TagAutoSize=1"));
    const int wholeField = host.Get("ImageWidth");
    FeedMixedStack(host);
    for (int sheet = 0; sheet < 2; ++sheet) {
        ASSERT_EQ(host.OpenPage(), 0);
        for (const char* size : {"ImageWidth", "ImageLength"}) EXPECT_EQ(host.Get(size), host.page.Tag(size)) << size;
        EXPECT_EQ(host.ReadData(), 0);
        host.ClosePage();
        EXPECT_EQ(host.Get("ImageWidth"), wholeField);
    }
}

TEST_P(AutomaticSize, ByTheImage) {
    for (const int margin : {0, 5, -3}) {
        SCOPED_TRACE(margin);
        MarkedScans host(With("XResolution=150, ScanType=4, TagAutoSize=1, TagAutoSizeMedthod=1"));
        host.Set("Marginmm", margin);
        FeedMixedStack(host, 8);
        ExpectMixedStack(host, margin ? 0.8 : ByImage, margin);
    }
}

TEST_P(AutomaticSize, ByTheImageOfCrookedSheets) {
    MarkedScans host(With("ScanType=4, TagAutoSize=1, TagAutoSizeMedthod=1, Deskew=1"));
    FeedMixedStack(host, 4, 5);
    ExpectMixedStack(host, ByImage);
}

// The scanner tells how much of what it has measured is not paper.
TEST_P(AutomaticSize, ByTheScannerOfACrookedSheet) {
    MarkedScans host(With("TagAutoSize=1, Deskew=1"));
    platform::Sheet sheet = MarkedSheet(1, 2, OnGround(Small, 0, 3));
    sheet.margins = {100, 100, 100, 100};
    host.scanner.AddSheet(sheet);
    const std::vector<DeliveredPage> pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 1u);
    const CrookedPaper measured = OnGround(Small, 0, 3);
    ExpectSize(pages[0], measured.PictureWidth(), measured.PictureLength(), 2 * ByScanner);
    EXPECT_EQ(NumberOn(pages[0]), 1);
}

TEST_P(AutomaticSize, TogetherWithBlankSkip) {
    for (const bool byImage : {false, true}) {
        SCOPED_TRACE(byImage);
        MarkedScans host(With("XResolution=150, TagBlankSkip=1, TagAutoSize=1"));
        host.Set("TagAutoSizeMedthod", byImage ? 1 : 2);
        host.scanner.AddSheet(MarkedSheet(0, 0, OnGround({}, byImage ? 20 : 0)));
        FeedMixedStack(host, byImage ? 8 : 0);
        ExpectMixedStack(host, byImage ? ByImage : ByScanner);
    }
}

TEST_P(AutomaticSize, OfAPageThatIsTurned) {
    for (const char* const others : {"TagAutoSizeMedthod=2", "TagAutoSizeMedthod=1", "TagBlankSkip=1"}) {
        SCOPED_TRACE(others);
        MarkedScans host(With("DataOrientation=2, TagAutoSize=1, ") + others);
        host.scanner.AddSheet(MarkedSheet(1, 0, Small));
        const std::vector<DeliveredPage> pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 1u);
        ExpectSize(pages[0], Small.length, Small.width, ByImage);
        const platform::Bitmap picture = PictureOf(pages[0]);
        constexpr double BarPixels = 5 * 10 * (100 / MillimetresPerInch) * (100 / MillimetresPerInch);
        const auto darkSamples = std::ranges::count_if(picture.pixels, [](int level) { return level < 128; });
        EXPECT_NEAR(darkSamples / picture.samples, BarPixels, BarPixels / 10);
    }
}

TEST(AutomaticSizes, MarginEndsWithTheMeasuredSheet) {
    for (const ImageKindOfScan& kind : {Plain, Grey}) {
        MarkedScans host(kind.settings + std::string(", ScanType=4, TagAutoSize=1, TagAutoSizeMedthod=1, Marginmm=10"));
        FeedMixedStack(host, 2);
        ExpectMixedStack(host, ByImage, 2);
    }
}

TEST(AutomaticSizes, NarrowSheetBehindPaperThatLayFartherIn) {
    for (const char* const others : {"", ", RecognizeDirection=1", ", Deskew=1"}) {
        SCOPED_TRACE(others);
        MarkedScans host(std::string("TagAutoSize=1, TagAutoSizeMedthod=1") + others);
        const CrookedPaper narrow{.width = 30, .length = 60};
        host.scanner.AddSheet(MarkedSheet(1, 2, OnGround(Small, 40)));
        host.scanner.AddSheet(MarkedSheet(3, 4, narrow));
        const std::vector<DeliveredPage> pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 2u);
        ExpectSize(pages[0], Small.width, Small.length, ByImage);
        ExpectSize(pages[1], narrow.width, narrow.length, ByImage);
    }
}

// In black and white only its label would show. The crooked sheet before it is blank.
TEST(AutomaticSizes, DarkPaperKeepsItsSize) {
    CrookedPaper envelope = OnGround(Wide, 5);
    envelope.print = [](double x, double y) {
        return x > 30 && x < 70 && y > 20 && y < 40 ? CrookedPaper::White : platform::Rgb{120, 90, 50};
    };
    for (const ImageKindOfScan& kind : {Grey, Colour})
        for (const bool skipsBlank : {false, true}) {
            SCOPED_TRACE(kind.name + std::to_string(skipsBlank));
            MarkedScans host(kind.settings + std::string(", TagAutoSize=1, TagAutoSizeMedthod=1, Deskew=1"));
            host.Set("TagBlankSkip", skipsBlank);
            if (skipsBlank) host.scanner.AddSheet(MarkedSheet(0, 0, OnGround(Small, 2, 15)));
            host.scanner.AddSheet(CrookedSheet(envelope));
            const std::vector<DeliveredPage> pages = host.ScanAll();
            EXPECT_EQ(pages.size(), skipsBlank ? 2u : 1u);
            for (const DeliveredPage& page : pages) ExpectSize(page, Wide.width, Wide.length, ByImage);
        }
}

TEST(AutomaticSizes, PageEndsWithItsDataOrItsMeasuredLength) {
    for (const char* const settings :
         {"BitsPerSample=1", "SamplesPerPixel=3", "FilterTextEnhanced=1", "TagAutoSize=1, TagAutoSizeMedthod=1"})
        for (const int extraLines : {-20, 20}) {
            SCOPED_TRACE(settings + std::to_string(extraLines));
            MarkedScans host(settings + std::string(", TagAutoSize=1"));
            platform::Sheet sheet = MarkedSheet(1, 2, Small);
            sheet.extraLines = extraLines;
            host.scanner.AddSheet(sheet);
            ASSERT_EQ(host.ScanPage(), 0);
            EXPECT_EQ(host.page.Tag("ImageLength"), sheet.pictures[0]->height + std::min(extraLines, 0));
            EXPECT_EQ(PictureOf(host.page).pixels.back(), 255) << "its last line is paper";
        }
}

TEST(AutomaticSizes, KeptSheetComesWholeInAFixedSizeThatIsSetStraight) {
    MarkedScans host("TagBlankSkip=1, BitsPerSample=8, TagAutoSize=1");
    host.Feed({{1, 0}});
    EXPECT_EQ(host.AskForPaper(), host.Paper);
    host.SetNumbers("TagAutoSize=0, Deskew=1");
    ASSERT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(NumberOn(host.page), 1);
}

TEST(AutomaticSizes, SheetWithoutASizeFailsAlone) {
    for (const ImageKindOfScan& kind : {Plain, Grey})
        for (const int width : {0, 5}) { // less than a pixel
            MarkedScans host(kind.settings + std::string(", TagAutoSize=1"));
            host.scanner.AddSheet({.width = width});
            EXPECT_EQ(host.ScanPage(), PixError::Software);
            host.Feed({{1, 2}});
            EXPECT_EQ(host.ScanPage(), 0);
            EXPECT_EQ(NumberOn(host.page), 1);
        }
}
} // namespace
