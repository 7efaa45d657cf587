// Where pages lie in the scanner, and what their lines and reads measure
#include "tests/driver/started_driver.h"
#include "tests/thrown_code.h"

using namespace testing;

namespace {
struct BexaGeometry : StartedDriver {
    AreaPixels PageField(const PaperPixels& paper, int resolution2 = 0) {
        ImageTerritoryInfo t;
        driver.GetScanPageField(t, paper, 300, false, resolution2);
        return {t.TrueImageXPositionPLUS, t.TrueImageYPositionPLUS, t.TrueImageWidthPLUS, t.TrueImageLengthPLUS};
    }
    std::pair<int, int> ImageField(const PaperPixels& paper, bool asFed = false) {
        ImageTerritoryInfo t;
        driver.GetScanImageField(t, paper, 300, asFed, 0);
        return {t.ImageWidthPLUS, t.ImageLengthPLUS};
    }
    void SetMargin(int millimetres) {
        driver.Margin = 1;
        driver.Marginmm = millimetres;
    }
};
constexpr PaperPixels Letter{2550, 3300, 2550, 3300};

TEST_F(BexaGeometry, PagesAreFedCentred) {
    EXPECT_EQ(PageField(Letter), (AreaPixels{525, 0, 2550, 3300}));
    SetMargin(5);
    EXPECT_EQ(PageField(Letter), (AreaPixels{466, -59, 2668, 3418}));
    EXPECT_EQ(PageField(Letter, 200), (AreaPixels{467, -58, 2666, 3416}));
    EXPECT_EQ(ImageField(Letter), std::pair(2668, 3418));

    driver.TagAutoSize = 1; // the whole sheet, and no margin
    EXPECT_EQ(PageField(Letter), (AreaPixels{525, 0, 2550, 3300}));
    EXPECT_EQ(PageField({4000, 3300, 4000, 3300}), (AreaPixels{0, 0, 3600, 3300}));
}

TEST_F(BexaGeometry, WindowsTurnWithThePage) {
    driver.XPositionInch = 1;
    driver.ImageWidthInch = 2;
    driver.ImageLengthInch = 3;
    EXPECT_EQ(PageField(Letter), (AreaPixels{825, 0, 600, 900}));
    EXPECT_EQ(ImageField(Letter), std::pair(600, 900));
}

TEST_F(BexaGeometry, FoundAreaTakesThePlaceOfTheWindow) {
    driver.TagAutoSize = 1;
    driver.m_Sides.front.area = {.lX = 100,
                                 .lY = 200,
                                 .lWidth = 1000,
                                 .lLength = 1500,
                                 .lXResolution = 200,
                                 .lYResolution = 200,
                                 .bSizeNotice = true};
    driver.m_HardPaperSizeDetect.ratUpperLeftX = 1;
    EXPECT_EQ(PageField(Letter), (AreaPixels{450 + 525, 300, 1500, 2250}));

    driver.AllReset(bSizeHoldsForAll, 0);
    EXPECT_EQ(ThrownCode([&] { PageField(Letter); }), PixError::Software);
    DetectedArea& found = driver.m_Sides.back.areaInImage;
    found.Width = 4;
    found.Length = 5;
    found.bValid = true;
    EXPECT_EQ(ImageField(Letter), std::pair(1200, 1500));
    driver.m_nWindowRotation = Turn::OfDegrees(90);
    EXPECT_EQ(ImageField(Letter), std::pair(1500, 1200));
}

TEST_F(BexaGeometry, PaperSizes) {
    const auto sizes = [&](bool asFed) {
        const PaperSizeInfo size = driver.GetPaperSize(asFed);
        return std::vector{size.OutWidth, size.OutLength, size.FeedWidth, size.FeedLength};
    };
    const Rational width(17, 2), length(11);
    EXPECT_EQ(sizes(false), (std::vector{width, length, width, length}));
    driver.DataOrientation = 2;
    EXPECT_EQ(sizes(false), (std::vector{length, width, width, length}));
    EXPECT_EQ(sizes(true), (std::vector{width, length, width, length}));
    driver.TagAutoSize = 1;
    EXPECT_EQ(driver.GetPaperSize(false).FeedWidth, Rational(12));
    EXPECT_EQ(driver.GetPaperSize(false).OutLength, Rational(12));
}

TEST_F(BexaGeometry, LinesAndReads) {
    EXPECT_EQ(driver.GetSyncFromWidth(2481, false, 1, 1), 311);
    driver.FilterTextEnhanced = 1;
    EXPECT_EQ(driver.GetSyncFromWidth(2481, false, 1, 1), 2481);
    EXPECT_EQ(driver.GetSyncFromWidth(2481, true, 1, 1), 311);
    EXPECT_EQ(ThrownCode([&] { driver.GetSyncFromWidth(0, true, 1, 1); }), PixError::Software);

    driver.BitsPerSample = 8;
    driver.PageSize = "A4 - 210 x 297 mm";
    const auto read = [&](int budget) { return driver.ReadTransferByteCalc(budget, {.resolution = 300}); };
    EXPECT_EQ(read(1 << 20).dwLineBytes, 2480u);
    EXPECT_EQ(read(1 << 20).dwLines, 420u);
    for (const auto& [fit, lines] : {std::pair{1, 1u}, {2, 2u}, {3, 2u}, {5, 4u}, {10, 8u}})
        EXPECT_EQ(read(fit * 2480).dwLines, lines) << fit;
    EXPECT_EQ(ThrownCode([&] { read(2479); }), PixError::Software);
}

TEST_F(BexaGeometry, WindowsThatDifferShareAHeavyScan) {
    const HEAVYIMAGEINFO light{
        .Area = AreaPixels{10, 20, 200, 400}, .lBps = 1, .lSpp = 1, .lXResolution = 200, .lYResolution = 200};
    HEAVYIMAGEINFO fine = light;
    EXPECT_EQ(driver.MergeHeavyImageInfo(light, fine).lBps, 1);
    fine.lXResolution = fine.lYResolution = 400;
    const HEAVYIMAGEINFO merged = driver.MergeHeavyImageInfo(light, fine);
    EXPECT_EQ(merged.lXResolution, 600);
    EXPECT_EQ(merged.lBps, 8);
    EXPECT_EQ(merged.Area->Width, (20 + 400 - 10) * 600 / 400);
}
} // namespace
