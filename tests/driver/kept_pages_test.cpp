// What a plain scan does not reach: pages from the buffers, both sides in one stream, separators, restored scan areas
#include "driver/scan/duplex_data.h"
#include "driver/scan/geometry/rotation.h"
#include "tests/driver/started_driver.h"
#include "tests/thrown_code.h"
#include <numeric>

namespace {
using testing::ElementsAre;

struct ScanParts : StartedDriver {
    ScanParts() { driver.m_qScan.SetMaxBytes(0x10000000); }
    // {id, value} of the long settings in the scan's queue, and {0, bytes} of data
    std::vector<std::pair<int, int>> TakeQueue() {
        std::vector<std::pair<int, int>> found;
        while (const MsgPtr message = driver.m_qScan.SDKScanAheadQueueC::GetBuffer(SDKQueueC::AtOnce)) {
            if (const auto* const tag = dynamic_cast<const SDKMsgTagLongC*>(message.get()))
                found.emplace_back(tag->m_wTagId, tag->m_lValue);
            if (const auto* const data = dynamic_cast<const SDKMsgDataC*>(message.get()))
                found.emplace_back(0, data->GetSize());
        }
        return found;
    }
};

TEST_F(ScanParts, BufferedPageIsDeliveredInWholeLines) {
    driver.SamplesPerPixel = 1;
    driver.BitsPerSample = 8;
    CPageImageBuffer& page = driver.m_pPageBackImageBuffer;
    std::vector<unsigned char> bytes(100 * 1500);
    std::iota(bytes.begin(), bytes.end(), 0);
    page.Write(bytes.data(), bytes.size(), true);
    page.lLineBytes = 1500;
    page.bPageComplete = true;

    std::vector<int> codes;
    while (driver.IsPageBuffered()) codes.push_back(ThrownCode([&] { driver.ScanReadDataProc(0); }));
    EXPECT_THAT(codes, ElementsAre(0, 0, PixError::EndOfZone));
    EXPECT_THAT(TakeQueue(), ElementsAre(std::pair(0, 43 * 1500), std::pair(0, 43 * 1500), std::pair(0, 14 * 1500)));
    EXPECT_EQ(page.GetSize(), 0u);
}

TEST(OneStream, IsPartedIntoItsSides) {
    const auto split = [](int type, int mode) {
        auto source = std::make_unique<SDKMsgDataC>(12);
        std::ranges::copy(std::string_view("abcdefghijkl"), source->GetData().begin());
        const auto [first, second] = SplitReadData(std::move(source), type, 3, 3, mode);
        std::string text;
        for (const auto& part : {&first, &second})
            text += (*part ? std::string((*part)->GetData().begin(), (*part)->GetData().end()) : "-") + " ";
        return text;
    };
    EXPECT_EQ(split(1, 1), "abcdefghijkl - ");
    EXPECT_EQ(split(1, 2), "- defjkl ");
    EXPECT_EQ(split(1, 3), "abcghi defjkl ");
    EXPECT_EQ(split(1, 4), "defjkl abcghi ");
    EXPECT_EQ(split(2, 3), "acegik bdfhjl ");
    EXPECT_EQ(ThrownCode([&] { split(1, 5); }), PixError::Software);
    EXPECT_EQ(ThrownCode([&] { split(3, 3); }), PixError::Software);
}

// A patch code, the mode of separation, and what becomes of the page
TEST_F(ScanParts, SeparatorSheets) {
    constexpr int PatchII = 9, PatchTransfer = 11;
    struct Case {
        int code, kind;
        bool isTwain;
        int ending;
        std::vector<std::pair<int, int>> told;
    };
    const std::vector<std::pair<int, int>> separator{{2099, 0}, {1448, 1}, {2099, 0}, {256, 3600}, {257, 1}, {286, 0},
                                                     {287, 0},  {258, 1},  {277, 1},  {0, 452},    {1447, 2}};
    const Case cases[] = {{PatchTransfer, 1, false, 0, {{1447, 1}}},
                          {PatchII, 2, false, PixError::BatchSeparation, separator},
                          {PatchII, 2, true, PixError::EndOfZone, separator}};
    for (const Case& each : cases) {
        SCOPED_TRACE(each.code);
        driver.PatchcodeEnable = 1;
        driver.m_nDetectJobSep = each.kind;
        driver.m_bTwainHost = each.isTwain;
        driver.m_nWindow = 1;
        driver.m_Patch.Note(each.code, each.kind, false);
        EXPECT_EQ(ThrownCode([&] { driver.PatchCodeBatchPartitionProc(); }), each.ending);
        EXPECT_EQ(TakeQueue(), each.told);
        EXPECT_EQ(ThrownCode([&] { driver.PatchCodeBatchPartitionProc(); }), 0) << "the page behind it";
        EXPECT_TRUE(TakeQueue().empty());
    }
}

// The page behind a separator waits in the scanner, until the next batch begins with a jam.
TEST_F(ScanParts, JamAtTheStartOfABatchTakesTheKeptPage) {
    driver.m_Patch.Note(PATCH_II, JobSep::NoStopEject, false);
    driver.m_Patch.Tell();
    scanner.SetFault({"PANEL", platform::PaperJam});
    EXPECT_EQ(ThrownCode([&] { driver.ScanBatchStart(0); }), PixError::Jam);
    scanner.ForgetCommands();
    driver.ScanBatchFinish(0);
    EXPECT_FALSE(driver.m_Patch.DoOwnPagesFollow());
    EXPECT_THAT(scanner.CommandNames(), testing::HasSubstr("POS 0"));
}

TEST_F(ScanParts, ScanAreaOfAWindowComesBack) {
    BecomeScanThread();
    const BatchScanSize area{1, 2, 3, 4}, back{{1, 2}, 1, 2, 3};
    driver.m_lpBatchScanSize = {area, area, back};
    driver.WindowCountFront = 2;
    const auto restore = [&](int window) {
        driver.RestoreScanArea(window);
        return Rational(driver.ImageLengthInch).IntegerPart();
    };
    EXPECT_EQ(restore(1), 4);
    EXPECT_EQ(restore(-1), 3);
    EXPECT_EQ(Rational(driver.XPositionInch), Rational(1, 2));
    EXPECT_EQ(ThrownCode([&] { restore(-2); }), PixError::Software);
    driver.AllReset(bPreScanDoneYes, 0); // the area that the operator chose stays
    EXPECT_EQ(restore(1), 3);
}

TEST(Rotation, OfAreasOnAPage) {
    const auto turned = [](int degrees) {
        RECT area{10, 20, 30, 60};
        RotateRect(100, 200, area, Turn::OfDegrees(degrees));
        return std::array{area.left, area.top, area.right, area.bottom};
    };
    EXPECT_EQ(turned(0), (std::array{10, 20, 30, 60}));
    EXPECT_EQ(turned(90), (std::array{140, 10, 180, 30}));
    EXPECT_EQ(turned(180), (std::array{70, 140, 90, 180}));
    EXPECT_EQ(turned(270), (std::array{20, 70, 60, 90}));
    EXPECT_EQ(Turn::OfSetting(4).Degrees(), 270);
    EXPECT_EQ(Turn::OfSetting(5).Degrees(), 0);

    RationalCorners corners{{{12347, 40000}, 1}, {2, 3}};
    RotateRationalCorners({8, 11}, corners, {});
    EXPECT_EQ(corners.topLeft.x, Rational(1234, 4000)); // terms of 16 bits
    RotateRationalCorners({8, 11}, corners, Turn::OfSetting(4).Inverse());
    EXPECT_EQ(corners.topLeft.x, Rational(8));
    EXPECT_EQ(corners.bottomRight.y, Rational(2));
}
} // namespace
