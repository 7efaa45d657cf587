// How pages are described to those who filter them
#include "tests/driver/started_driver.h"

using namespace testing;

namespace {
struct PageDescription : StartedDriver {
    PageDescription() {
        driver.XResolution = 200;
        driver.PageSize = "A4 - 210 x 297 mm";
        driver.m_bKor_Front = true;
    }
    // What the filter thread gets before the page's data; the settings by their ids
    std::unique_ptr<FilterParameter> Forward() {
        SDKQueueC& queue = driver.m_qScan;
        queue.PutBuffer(std::make_unique<SDKMsgWindowStartC>());
        driver.ScanForwardTagsProc(0);
        queue.PutBuffer(std::make_unique<SDKMsgScanDoneC>());
        std::unique_ptr<FilterParameter> record;
        sent.clear();
        for (MsgPtr message; (message = queue.GetBuffer()) && message->GetMsgType() != SDK_MSG_SCAN_DONE;) {
            if (auto tags = SDKMsgTagRecordC<FilterParameter>::Take(*message)) record = std::move(tags);
            if (const auto* tag = dynamic_cast<SDKMsgTagLongC*>(message.get())) sent[tag->m_wTagId] = tag->m_lValue;
        }
        return record;
    }
    std::map<int, int> sent;
};

TEST_F(PageDescription, GreyPage) {
    driver.BitsPerSample = 8;
    const auto tags = Forward();
    ASSERT_TRUE(tags);
    EXPECT_EQ(sent[256], 1656); // lines come in groups of four pixels
    EXPECT_EQ(sent[257], 2338);
    EXPECT_EQ(tags->TrueWidth, 1653);
    EXPECT_EQ(tags->TransferWidthSync, 1653);
    EXPECT_EQ(tags->ScannerState, 0x7000900u);
    EXPECT_EQ(tags->ScannerState2, 0u);
    EXPECT_EQ(tags->Brightness, 128);
    EXPECT_EQ(tags->forLog.Contrast, 4);
}

TEST_F(PageDescription, ColourPageComesInPlanes) {
    driver.SamplesPerPixel = 3;
    driver.BitsPerSample = 8;
    driver.DropOut = 1;
    const auto tags = Forward();
    EXPECT_EQ(tags->SamplesPerPixel, 1);
    EXPECT_EQ(tags->TrueSamplesPerPixel, 3);
    EXPECT_EQ(tags->Planar, 5000);
    EXPECT_EQ(tags->forLog.FrontDropOut, 0);
    FilterParameter parameter;
    driver.SetupImageParameter(parameter, {.resolution = 100});
    EXPECT_EQ(parameter.Photo, 2);
    EXPECT_EQ(parameter.TrueWidth, 826);
    EXPECT_EQ(parameter.XRes, Rational(100));
}

TEST_F(PageDescription, EnhancedTextComesInBytes) {
    driver.FilterTextEnhanced = 1;
    const auto tags = Forward();
    EXPECT_EQ(tags->BitsPerSample, 8);
    EXPECT_EQ(tags->TrueBitsPerSample, 1);
    EXPECT_EQ(tags->Photo, 1);
    EXPECT_EQ(tags->ScannerState & 0x41000, 0x40000u);
    FilterParameter parameter;
    driver.SetupImageParameter(parameter, {.keepPixelBytes = true});
    EXPECT_EQ(parameter.BitsPerSample, 1);
    EXPECT_FALSE(parameter.Is(FilterState::TextEnhanced));
}

TEST_F(PageDescription, FilteredPageIsDescribedByItsImage) {
    CPageImageBuffer& page = driver.m_pPageFrontImageBuffer;
    page.bImageFilterDone = true;
    EXPECT_THROW(Forward(), int);
    page.pPage = std::make_unique<CImageInfo>(40, 40, 30, 8, 1, 0);
    EXPECT_FALSE(Forward());
    EXPECT_EQ(sent[256], 40);
    EXPECT_EQ(sent[258], 8);
}
} // namespace
