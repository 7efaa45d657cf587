// What all steps rest on: the page's requests, the libraries, the two pipelines and the thread that runs them
#include "driver/FilterProcess/filter_messages.h"
#include "driver/FilterProcess/filter_process.h"
#include "driver/FilterProcess/image_helpers.h"
#include "driver/FilterProcess/libraries/korip_filters.h"
#include "driver/FilterProcess/pipeline.h"
#include "driver/log/driver_log.h"
#include "driver/tag_ids.h"
#include "platform/usage.h"
#include "tests/driver/filters/test_images.h"
#include "tests/driver/started_driver.h"
#include "tests/file_content.h"
#include "tests/thrown_code.h"
#include <random>

namespace {
using testing::ElementsAre, testing::StartsWith;

struct Requester : CFilterRequest {
    Requester(int tagId, int resolution) : tag(tagId), dpi(resolution) {}
    bool IsRequired() const override { return dpi != 0; }
    ImageRequest GetParam() const override { return BiLevelRequest(dpi); }
    int GetTagId() const override { return tag; }
    int tag, dpi;
};

TEST(Requests, ShareAnImageUntilTheLastRequesterIsGone) {
    CFilterParams requests;
    for (const auto& [tag, dpi] : {std::pair{1, 100}, {2, 300}, {3, 100}, {4, 0}, {0, 200}})
        requests.AddRequester(Requester(tag, dpi));
    ASSERT_EQ(requests.GetCount(), 2);
    EXPECT_EQ(requests.GetTagCount(0), 2);
    EXPECT_EQ(requests.GetParam(1).lXResolution, 300);
    requests.SetPage(0, BiLevelImage({"#"}));

    CImageInfo page, *const copy = requests.GetPage(0);
    EXPECT_EQ(Requester(2, 300).GetFilterImage(&requests, &page), &page);
    EXPECT_TRUE(requests.HasTag(2)) << "it was lent nothing";
    EXPECT_EQ(Requester(1, 100).GetFilterImage(&requests, &page), copy);
    EXPECT_FALSE(requests.HasTag(1));
    EXPECT_EQ(Requester(3, 100).GetFilterImage(&requests, &page), copy);
    EXPECT_EQ(requests.GetCount(), 1);
    EXPECT_FALSE(requests.RemoveRequest(3));

    requests.SetPage(0, BiLevelImage({"."}));
    EXPECT_NE(requests.TakePageByTag(2), nullptr);
    EXPECT_FALSE(requests.HasPage(0));
}

TEST(Requests, AreFoundByAnyTagThatAsked) {
    CFilterParams requests;
    for (const auto& [tag, dpi] : {std::pair{1, 300}, {2, 100}, {3, 100}})
        requests.AddRequest(BiLevelRequest(dpi), tag);
    const CNodeList<int>& tags = requests.GetTagList(1);
    EXPECT_THAT(std::vector(tags.begin(), tags.end()), ElementsAre(2, 3));
    EXPECT_EQ(requests.GetParamByTag(3), &requests.GetParam(1));
    EXPECT_EQ(requests.GetParamByTag(4), nullptr);

    for (const int tag : {3, 4}) requests.SetPageByTag(tag, BiLevelImage({tag == 3 ? "#" : "."}));
    EXPECT_THAT(RowsOf(*requests.GetPageByTag(2)), ElementsAre("#"));
    EXPECT_FALSE(requests.HasPage(0));
}

TEST(FilterLibrary, TellsWhatIsMissingAndKeepsNothingLoaded) {
    platform::Reset();
    platform::RemoveExport(korip::FileName, korip::MedianFuncCont.name);
    EXPECT_EQ(ThrownCode([] { CMedian(); }), PixError::IllegalLibrary);
    EXPECT_EQ(GetModuleHandleA(korip::FileName), nullptr);
    platform::RemoveLibrary(korip::FileName);
    EXPECT_EQ(ThrownCode([] { CMedian(); }), PixError::NoLibrary);
    ASSERT_EQ(platform::Boxes().size(), 2U);
    EXPECT_THAT(platform::Boxes()[0].text, StartsWith("Illegal library : KORIP.DLL (MedianFuncCont)\r\n"));
    EXPECT_THAT(platform::Boxes()[1].text, StartsWith("A required .DLL file, KORIP.DLL, was not found.\r\n"));
}

TEST(FilterLibrary, ErrorsOfACallAreThrownIfTheLibraryTellsThem) {
    platform::Reset();
    const auto smoothBits = [] {
        const ImagePtr bits = BiLevelImage({"#."});
        CMedian().Process(*bits, *bits);
    };
    EXPECT_EQ(ThrownCode(smoothBits), PixError::Software);
    platform::ReplaceExport(korip::FileName, korip::IpGetLastError.name,
                            platform::Export(+[]() -> int { return korip::NoMemory; }));
    EXPECT_EQ(ThrownCode(smoothBits), PixError::NoMemory);
    platform::RemoveExport(korip::FileName, korip::IpGetLastError.name);
    EXPECT_EQ(ThrownCode(smoothBits), 0);
}

TEST(FilterLibrary, ALogLineWithoutMemoryDoesNotEndTheProcess) {
    platform::Reset();
    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    auto median = std::make_unique<CMedian>();
    platform::FailAllocation(1);
    median.reset();
    EXPECT_EQ(platform::AllocationsUntilFailure(), 0);
    SetDriverLogMode(DriverLogMode::Off);
    EXPECT_EQ(GetModuleHandleA(korip::FileName), nullptr);
}

TEST(FilterLibrary, BinariserGetsANewHandleWithEachMode) {
    platform::Reset();
    static std::string calls;
    calls.clear();
    platform::ReplaceExport(korip::FileName, korip::CreateBinalizeHandle.name,
                            platform::Export(+[](korip::BinalizeRecord* record) {
                                return calls += "+" + std::to_string(record->lMode), 1;
                            }));
    platform::ReplaceExport(korip::FileName, korip::ReleaseBinalizeHandle.name,
                            platform::Export(+[](korip::BinalizeRecord*) { return calls += "-", 1; }));
    {
        CBinalise binariser(korip::ErrorDiffusion, 128);
        EXPECT_EQ(binariser.SetMode(CBinalise::KeepMode), korip::ErrorDiffusion);
        EXPECT_EQ(binariser.SetMode(korip::FixedThreshold), korip::FixedThreshold);
    }
    EXPECT_EQ(calls, "-+1-+0-");
}

TEST(Pipeline, RawBytesAreCopiedIntoLinesOfAnyLength) {
    platform::Reset();
    constexpr unsigned char Data[] = {1, 2, 3, 4, 5, 6};
    const struct {
        int sync, height, samples, order;
        std::vector<int> bytes; // none: refused
    } cases[] = {{3, 2, 1, 0, {1, 2, 3, 4, 5, 6}},
                 {4, 2, 1, 0, {1, 2, 3, 0, 4, 5, 6, 0}},
                 {1, 1, 3, 1, {1, 3, 5}},
                 {1, 0, 3, 1, {1, 2, 3, 4, 5, 6}},
                 {0, 1, 3, 1, {1, 2, 3, 4, 5, 6}},
                 {3, 0, 3, 1, {}}, // not one line
                 {0, 0, 1, 1, {}},
                 {3, 0, 1, 0, {}}}; // with a box
    for (const auto& [sync, height, samples, order, bytes] : cases) {
        std::vector<int> copied;
        const int code = ThrownCode([&] {
            const ImagePtr image = CreateImageInfo(Data, 1, sync, height, 8, samples, order);
            copied.assign(image->GetBuffer(), image->GetBuffer() + image->GetSize());
        });
        EXPECT_EQ(code, bytes.empty() ? PixError::Software : 0) << sync << " x " << height;
        EXPECT_EQ(copied, bytes);
    }
    EXPECT_EQ(platform::Boxes().size(), 1U);
}

TEST(Pipeline, NoImageClaimsMorePixelsThanItsLinesHold) {
    platform::Reset();
    FilterParameter parameter = ParameterFor(*PaintedImage(
        5, 2, [](int, int) { return 0; }, 3));
    parameter.Width = 8; // rounded up, as the scan thread tells it
    SDKMsgDataC data(30);
    std::ranges::fill(data.GetData(), 7);
    ImagePtr image = CreateImageInfoFromMessage(data, parameter);
    EXPECT_EQ(image->GetWidth(), 5);
    EXPECT_EQ(CreateWhiteLines(1, parameter)->GetWidth(), 5);

    parameter.XPosition = 2; // the window reaches beyond the lines: that part is white
    FilterContext context;
    const ImagePtr expected = PaintedImage(
        5, 2, [](int x, int) { return x < 9 ? 7 : 255; }, 3);
    EXPECT_TRUE(CImageInfo::IsSameImage(*PageFilterProcess(std::move(image), parameter, context), *expected));
}

struct Filtering : StartedDriver {
    Filtering() { driver.m_qExtra.SetMaxBytes(0x10000); } // nobody reads while it is written
    ~Filtering() override { driver.m_pqExtraGet = nullptr; }

    // What the filter thread makes of a page whose scanned lines are given; the host's bytes
    std::vector<unsigned char> ThroughThread(const FilterParameter& page, const std::vector<ImagePtr>& blocks) {
        const auto put = [&](MsgPtr message) { scanned.PutBuffer(std::move(message)); };
        put(std::make_unique<SDKMsgTagRecordC<CFilterParams>>(TagId::ImageData, std::make_unique<CFilterParams>()));
        put(std::make_unique<SDKMsgTagLongC>(TagId::ProcessThisPage, 1));
        put(std::make_unique<SDKMsgWindowStartC>());
        put(std::make_unique<SDKMsgTagRecordC<FilterParameter>>(TagId::ForwardTags,
                                                                std::make_unique<FilterParameter>(page)));
        for (const ImagePtr& block : blocks)
            put(std::make_unique<SDKMsgDataC>(block->DetachBuffer(), block->GetSize()));
        put(std::make_unique<SDKMsgWindowDoneC>());
        put(std::make_unique<SDKMsgScanDoneC>());
        driver.m_pqExtraGet = &scanned;
        driver.CustomFilterPages();
        return Received();
    }
    std::vector<unsigned char> Received() {
        std::vector<unsigned char> bytes;
        sizes.clear();
        while (!driver.m_qExtra.IsEmpty()) {
            const MsgPtr message = driver.m_qExtra.GetBuffer();
            EXPECT_NE(message->GetMsgType(), SDK_MSG_ERROR);
            EXPECT_FALSE(SDKMsgTagRecordC<CFilterParams>::Take(*message)) << "the requests are not for the host";
            if (const auto* const data = dynamic_cast<const SDKMsgDataC*>(message.get())) {
                bytes.insert(bytes.end(), data->GetData().begin(), data->GetData().end());
                sizes.push_back(data->GetSize());
            }
        }
        return bytes;
    }
    SDKQueueC scanned;
    std::vector<size_t> sizes; // of the data messages
};

TEST_F(Filtering, ShortPageKeepsTheLineThatAFilterHeldBackAndEndsWhite) {
    FilterParameter page;
    page.Width = page.TrueWidth = page.AddScaleWidth = 8;
    page.Length = page.TrueLength = page.AddScaleLength = 5;
    page.BitsPerSample = page.TrueBitsPerSample = page.TrueSamplesPerPixel = page.TransferWidthSync = 1;
    page.ScannerState = static_cast<unsigned>(FilterState::DustErase);
    for (const DWORD wholePage : {0, 1}) {
        driver.m_lpregGeneral->SetDword(wholePage, "Page Process");
        std::vector<ImagePtr> blocks;
        blocks.push_back(BiLevelImage({".#......"}));
        blocks.push_back(BiLevelImage({"......##", "##......"}));
        EXPECT_THAT(ThroughThread(page, blocks), ElementsAre(0, 0x03, 0xC0, 0, 0)) << wholePage;
    }
    page.ScannerState |= static_cast<unsigned>(FilterState::Deskew);
    page.Length = 9;
    EXPECT_THAT(ThroughThread(page, {}), ElementsAre(0, 0, 0, 0, 0)) << "no data at all";
}

TEST_F(Filtering, DataGoesOutInSmallPortionsToo) {
    const ImagePtr image = PaintedImage(100, 90, [](int x, int y) { return x + y; });
    SendImageData8K(driver, *image);
    EXPECT_TRUE(std::ranges::equal(Received(), std::span(image->GetBuffer(), image->GetSize())));
    EXPECT_THAT(sizes, ElementsAre(8192, 808));

    driver.m_qExtra.SetMaxBytes(0x20000);
    const DataMsgPtr data = CreateSDKMsgDataC(70000);
    std::ranges::generate(data->GetData(), std::minstd_rand());
    SendImageData64K(driver, *data);
    EXPECT_TRUE(std::ranges::equal(Received(), data->GetData()));
    EXPECT_THAT(sizes, ElementsAre(65536, 4464));
}

TEST_F(Filtering, PageInItsBufferIsFilteredOnceAndDumpedOnRequest) {
    const ImagePtr dusty = BiLevelImage({"##......", "##...#..", "........"});
    FilterParameter parameter = ParameterFor(*dusty, {FilterState::DustErase});
    CPageImageBuffer page;
    page.Write(dusty->GetBuffer(), dusty->GetSize());
    driver.m_lpregGeneral->SetDword(7, "FltDebug");

    FilterPageData(driver, page, parameter);
    FilterPageData(driver, page, parameter);
    EXPECT_THAT(RowsOf(*page.pPage), ElementsAre("##......", "##......", "........"));
    EXPECT_THAT(FileContent("C:\\Windows\\Temp\\FltDebug007.bmp"), StartsWith("BM"));
    EXPECT_EQ(driver.m_lpregGeneral->GetDword("FltDebug", 0), 8U);
    EXPECT_EQ(FileContent("C:\\Windows\\Temp\\filterproc.bmp"), "");
}

} // namespace
