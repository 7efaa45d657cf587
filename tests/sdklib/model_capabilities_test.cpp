#include "sdklib/tags/measurement.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(ModelCapabilities, OfTheThreeModels) {
    for (int model : {150, 151, 152}) {
        TestHost host;
        TestDriver& driver = *host.driver;
        driver.m_nModelStringId = model;
        driver.GetModelCapabilities();
        const bool hasColour = model == 150;
        EXPECT_EQ(driver.m_dwImageTypeMask, hasColour ? 0x800081u : 0x81u);
        EXPECT_EQ(driver.m_aSamplesPerPixel, hasColour ? std::vector<int>({1, 3}) : std::vector<int>({1}));
        EXPECT_THAT(driver.m_aGrayBits, ElementsAre(1, 8));
        EXPECT_EQ(driver.m_aColorBits, hasColour ? std::vector<int>({8}) : std::vector<int>());
        EXPECT_THAT(driver.m_aCompression, ElementsAre(ElementsAre(1), ElementsAre(1, 6), ElementsAre(1, 6)));
        EXPECT_THAT(driver.m_aPlanarConfig, ElementsAre(1));
        EXPECT_FALSE(driver.m_bChunkyDefault);
        EXPECT_EQ(driver.m_pHalftones.size(), 2u);
        EXPECT_THAT(driver.m_aFeeder, ElementsAre(0, 3, 4, 5, 6));
        EXPECT_EQ(driver.m_dwFeatures, 0xFFB4u);
        EXPECT_EQ(driver.m_lFeederCapabilities, 0x08290005);
        EXPECT_EQ(driver.m_dwQueueByteLimit, 64u << 20);
        EXPECT_THAT(driver.m_aResValues[0], ElementsAre(300, 100, 150, 200, 240, 300, 400, 600));
        EXPECT_EQ(driver.m_aResType[3], 2);

        ASSERT_EQ(driver.m_pPaperSizes.size(), 22u);
        const SDKChoiceAsciiEntryC& a4 = driver.m_pPaperSizes[1];
        EXPECT_EQ(a4.text, "A4 - 210 x 297 mm");
        EXPECT_EQ(UnpackRational16(a4.value), Rational(1050, 127));
        EXPECT_EQ(UnpackRational16(a4.second), Rational(1485, 127));
        EXPECT_EQ(driver.m_pPaperSizes.back().text, "Scanner's Maximum");
        EXPECT_EQ(driver.m_MaxWidth, Rational(12));
    }
}

TEST(ModelCapabilities, OfAModelThatSaysNothing) {
    TestHost host;
    TestDriver& driver = *host.driver;
    driver.m_nModelStringId = FIRST_MODEL - 1;
    driver.GetModelCapabilities();
    EXPECT_TRUE(driver.m_aSamplesPerPixel.empty());
    ASSERT_EQ(driver.m_pHalftones.size(), 1u);
    EXPECT_EQ(driver.m_pHalftones[0].text, "None");
    ASSERT_EQ(driver.m_pPaperSizes.size(), 2u);
    EXPECT_EQ(driver.m_pPaperSizes[0].text, "Letter - 8.5 x 11 in");
    EXPECT_EQ(UnpackRational16(driver.m_pPaperSizes[0].value), Rational(17, 2));
    EXPECT_THAT(driver.m_aResValues[5], ElementsAre(200, 100, 1200, 100));
}

TEST(ScanAreaInPixels, FollowsPageResolutionAndGrid) {
    TestHost host;
    TestDriver& driver = *host.driver;
    const auto limits = [&](int axis) {
        const AxisLimits l = driver.GetAxisLimits(axis);
        return std::vector{l.minimum, l.maximum, l.step, l.alignment};
    };
    driver.TagSetAscii(IdOf("PageSize"), "Letter"); // 8 1/2 x 11 inches
    EXPECT_THAT(limits(1), ElementsAre(64, 2550, 1, 1));
    EXPECT_THAT(limits(0), ElementsAre(64, 3300, 1, 1));
    driver.m_aStep[0] = -4; // bytes
    EXPECT_THAT(limits(1), ElementsAre(64, 2528, 32, 1)) << "one bit a pixel";
    driver.TagSetLong(IdOf("BitsPerSample"), 0, 8);
    EXPECT_THAT(limits(1), ElementsAre(64, 2548, 4, 1));

    driver.m_aAlign[0] = 32;
    driver.FindTagByName("XPositionInch").SetRational(0, Rational(1, 3)); // pixel 100
    driver.FindTagByName("ImageWidthInch").SetRational(0, Rational(1));
    EXPECT_EQ(driver.GetAlignedAxisPixels(1, false), 96);
    EXPECT_EQ(driver.GetAlignedAxisPixels(1, true), 304);
    driver.FindTagByName("ImageWidthInch").SetRational(0, Rational(12));
    EXPECT_EQ(driver.GetAlignedAxisPixels(1, true), 2452) << "to the edge";
}

TEST(ScanAreaInPixels, TurnsWithTheImage) {
    TestHost host;
    TestDriver& driver = *host.driver;
    driver.FindTagByName("XPositionInch").SetRational(0, Rational(1));
    driver.FindTagByName("ImageWidthInch").SetRational(0, Rational(2));
    EXPECT_EQ(driver.GetRotatedAxisPixels(1, false), 300);
    driver.TagSetLong(IdOf("DataOrientation"), 0, 3); // upside down
    EXPECT_EQ(driver.GetRotatedAxisPixels(1, false), 2550 - 300 - 600);
    EXPECT_EQ(driver.GetRotatedAxisPixels(1, true), 600);
    driver.TagSetLong(IdOf("DataOrientation"), 0, 2);
    EXPECT_EQ(driver.GetRotationStep(), 2);
    EXPECT_EQ(driver.GetRotatedAxisPixels(0, true), 600) << "a quarter turn exchanges the axes";
}

TEST(ImageKind, OneBitIsAlsoGrey) {
    TestHost host;
    TestDriver& driver = *host.driver;
    const auto kinds = [&](int samples, int bits) {
        driver.TagSetLong(IdOf("SamplesPerPixel"), 0, samples);
        driver.TagSetLong(IdOf("BitsPerSample"), 0, bits);
        return std::vector{driver.GetImageKind(), int(driver.IsImageKind(0)), int(driver.IsImageKind(1)),
                           int(driver.IsImageKind(2))};
    };
    EXPECT_THAT(kinds(1, 1), ElementsAre(0, 1, 1, 0));
    EXPECT_THAT(kinds(1, 8), ElementsAre(1, 0, 1, 0));
    EXPECT_THAT(kinds(3, 8), ElementsAre(2, 0, 0, 1));
    driver.m_bColorLowBits = true;
    driver.m_dwColorReduction = 1;
    driver.TagSetLong(IdOf("PhotoMetric"), 0, 3);
    EXPECT_THAT(kinds(1, 8), ElementsAre(2, 0, 0, 1)) << "a palette";
}
