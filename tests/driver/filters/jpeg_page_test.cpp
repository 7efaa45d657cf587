// JPEG pages: as streams that are handed to their path, and as a host gets them
#include "driver/FilterProcess/debug_images.h"
#include "driver/FilterProcess/filter_context.h"
#include "driver/FilterProcess/jpeg_markers.h"
#include "driver/FilterProcess/steps/jpeg_page.h"
#include "platform/makers/kor_jpg_dc.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/filters/jpeg_streams.h"
#include "tests/driver/scanning_host.h"
#include "tests/file_content.h"
#include "tests/hex.h"
#include "tests/thrown_code.h"
#include <random>

namespace {
platform::Bitmap Noise(int width, int height, int samples) {
    platform::Bitmap picture{width, height, samples, std::vector<std::uint8_t>(size_t(width) * height * samples)};
    std::ranges::generate(picture.pixels, std::minstd_rand());
    return picture;
}

JpegStream Segment(const JpegStream& stream, int code) {
    const auto marker = FindJpegMarker(stream, code);
    return marker ? JpegStream(&stream[marker->begin], &stream[marker->end]) : JpegStream();
}

// Version 1.01, dots per inch, no thumbnail
std::string JfifHeader(const char* density) {
    return std::string("FF D8 FF E0 00 10 4A 46 49 46 00 01 01 01 ") + density + " 00 00";
}
std::string Beginning(const JpegStream& stream) { return ToHex(std::span(stream).first(20)); }

class JpegStreamTest : FreshMachine, public testing::Test {
protected:
    JpegStreamTest() : FreshMachine(nullptr) {
        parameter.Comp = Jpeg;
        parameter.XRes = 200;
        parameter.YRes = 300;
    }
    // The page is decoded and encoded again, though no step finds anything to do.
    void AskForWork(int lines) {
        parameter.ScannerState2 = static_cast<unsigned>(FilterState2::AddOn);
        parameter.Length = lines;
    }
    JpegStream Process(ConstBytes stream) {
        SDKMsgDataListC blocks;
        for (const ConstBytes block : {stream.first(stream.size() / 2), stream.subspan(stream.size() / 2)}) {
            auto message = std::make_unique<SDKMsgDataC>(block.size());
            std::ranges::copy(block, message->GetData().begin());
            blocks.PutBufferData(std::move(message));
        }
        const DataMsgPtr page = JpegDataToImage(blocks, parameter, context);
        return {page->GetData().begin(), page->GetData().end()};
    }

    FilterParameter parameter;
    FilterContext context;
};
} // namespace

TEST_F(JpegStreamTest, WithoutWorkOnlyWhatIsMissingIsAdded) {
    platform::RemoveLibrary(korjpgdc::FileName);
    const JpegStream whole = EncodedPicture(Noise(20, 20, 3));
    EXPECT_EQ(Process(whole), whole);

    JpegStream bare(whole.begin(), whole.end() - 2);
    bare.erase(bare.begin() + 2, bare.begin() + 20);
    const JpegStream mended = Process(bare);
    EXPECT_EQ(Beginning(mended), JfifHeader("00 C8 01 2C"));
    EXPECT_TRUE(std::equal(mended.begin() + 20, mended.end(), whole.begin() + 20, whole.end()));
}

TEST_F(JpegStreamTest, WorkKeepsQualityAndPixels) {
    const struct {
        int width, height, samples, quality;
    } cases[] = {{33, 17, 1, 30}, {21, 1, 3, 90}, {1, 1, 1, 75}, {2000, 1800, 1, 100}};
    for (const auto& [width, height, samples, quality] : cases) {
        const JpegStream scanned = EncodedPicture(Noise(width, height, samples), quality);
        AskForWork(height);
        const JpegStream worked = Process(scanned);
        if (quality == 100) {
            ASSERT_GT(worked.size(), CLargeBuffer().GetMemoryLimit());
        }
        EXPECT_EQ(Beginning(worked), JfifHeader("00 C8 01 2C"));
        EXPECT_EQ(JpegStreamLength(worked), int(worked.size()));
        for (const int code : {JpegCode::DQT, JpegCode::SOF0}) EXPECT_EQ(Segment(worked, code), Segment(scanned, code));
        const auto before = DecodedPicture(scanned).pixels, after = DecodedPicture(worked).pixels;
        double difference = 0;
        for (size_t i = 0; i < before.size(); ++i) difference += std::abs(before[i] - after.at(i));
        EXPECT_LT(difference / double(before.size()), 10) << width;
    }
}

TEST_F(JpegStreamTest, CutOffStreamGivesItsCodeOrWhatIsLeft) {
    const JpegStream whole = EncodedPicture(Noise(16, 32, 1));
    const size_t frame = FindJpegMarker(whole, JpegCode::SOF0)->end, pixels = FindJpegMarker(whole, JpegCode::SOS)->end;
    AskForWork(32);
    testing::internal::CaptureStderr();
    for (size_t size = 2; size < whole.size(); size += 7) {
        JpegStream page;
        const int code = ThrownCode([&] { page = Process(std::span(whole).first(size)); });
        EXPECT_EQ(code, size < frame ? PixError::Software : size < pixels ? PixError::NoMemory : 0) << size;
        if (code == 0) {
            EXPECT_EQ(DecodedPicture(page).height, 32);
        }
    }
    const auto rest = DecodedPicture(Process(std::span(whole).first((pixels + whole.size()) / 2))).pixels;
    EXPECT_NEAR(rest.front(), DecodedPicture(whole).pixels.front(), 10);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(JpegStreamTest, DamagedStreamGivesACodeOrAWholePage) {
    const JpegStream whole = EncodedPicture(Noise(16, 16, 3));
    const size_t tables = FindJpegMarker(whole, JpegCode::DHT)->begin;
    AskForWork(16);
    testing::internal::CaptureStderr();
    for (size_t position = 0; position < whole.size(); position += position < tables ? 1 : 5)
        for (const unsigned char byte : {0x00, 0xFF}) {
            JpegStream damaged = whole, page;
            damaged[position] = byte;
            const int code = ThrownCode([&] { page = Process(damaged); });
            if (code == 0)
                EXPECT_EQ(DecodedPicture(page).height, 16) << position;
            else
                EXPECT_TRUE(code == PixError::Software || code == PixError::NoMemory) << position << ": " << code;
        }
    JpegStream huge = whole;
    JpegSof0Size(huge, 65000, 65000);
    EXPECT_EQ(ThrownCode([&] { Process(huge); }), PixError::NoMemory);
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(JpegStreamTest, EachFailingAllocationEndsThePageWithItsCode) {
    const JpegStream scanned = EncodedPicture(Noise(16, 16, 3));
    AskForWork(24);
    const JpegStream expected = Process(scanned);
    constexpr int BeyondTheLast = 150;
    int failures = 0;
    for (int number = 1; number < BeyondTheLast; ++number) {
        FreeSpareBlocks();
        platform::FailAllocation(number);
        JpegStream page;
        int code = 0;
        try {
            page = Process(scanned);
        } catch (...) {
            code = CaughtError();
        }
        platform::FailAllocation(0);
        failures += code != 0;
        EXPECT_TRUE(code == PixError::NoMemory || page == expected) << number << ": " << code;
    }
    EXPECT_GT(failures, 3);
    EXPECT_LT(failures, BeyondTheLast - 1);
}

TEST_F(JpegStreamTest, DumpsAreWrittenWhileTheirCountersRun) {
    CRegistryKey general;
    general.CreateUser("General");
    context.pGeneral = &general;
    for (const char* name : {"JpegInDebug", "JpegOutDebug", "MaskDebugJpeg"}) general.SetDword(7, name);
    const JpegStream scanned = EncodedPicture(Noise(8, 8, 1));
    AskForWork(8);
    const JpegStream worked = Process(scanned);
    const auto dump = [](const char* name) { return FileContent(InTempFolder(name).c_str()); };
    EXPECT_EQ(dump("JpegInDebug007.jpg"), std::string(scanned.begin(), scanned.end()));
    EXPECT_EQ(dump("JpegOutDebug007.jpg"), std::string(worked.begin(), worked.end()));
    EXPECT_TRUE(dump("MaskDebugJpeg007.bmp").starts_with("BM"));
}

TEST_F(JpegStreamTest, GeneratedPageHasTheFormThatWasAskedFor) {
    for (const int samples : {1, 3}) {
        const DataMsgPtr page = CreateJpegPageMsg(1201, 1, 8, samples);
        const platform::Bitmap picture = DecodedPicture(page->GetData());
        EXPECT_EQ(std::tie(picture.width, picture.height, picture.samples), std::tuple(1201, 1, samples));
        if (samples == 1) {
            EXPECT_GT(picture.pixels[0] - picture.pixels[1], 200);
        }
    }
    EXPECT_EQ(ThrownCode([] { CreateJpegPageMsg(8, 1, 1, 1); }), PixError::NoMemory);
}

// ---- Through the whole driver ----

namespace {
constexpr int Dpi = 100;

void ChooseJpeg(ScanningHost& host, int samples) {
    host.Choose("BitsPerSample=8, SamplesPerPixel=" + std::to_string(samples) + ", PageSize=A6");
    host.SetResolution(Dpi);
    host.Set("Compression", Jpeg);
}

platform::Bitmap ScanPicture(ScanningHost& host, const platform::Sheet& sheet) {
    host.scanner.AddSheet(sheet);
    EXPECT_EQ(host.AskForPaper(), ScanningHost::Paper); // only once: an empty feeder is remembered for a while
    EXPECT_EQ(host.ScanPage(), 0);
    const DeliveredPage& page = host.page;
    EXPECT_EQ(Beginning(page.data), JfifHeader("00 64 00 64"));
    EXPECT_EQ(JpegStreamLength(page.data), int(page.data.size()));
    platform::Bitmap picture = DecodedPicture(page.data);
    EXPECT_EQ(std::tie(picture.width, picture.height, picture.samples),
              std::tuple(page.Tag("ImageWidth"), page.Tag("ImageLength"), page.Tag("SamplesPerPixel")));
    return picture;
}
} // namespace

TEST(JpegScan, PageIsStraightened) {
    for (const int samples : {1, 3}) {
        ScanningHost host;
        ChooseJpeg(host, samples);
        host.Set("Deskew", 1);
        const platform::Bitmap page = ScanPicture(host, CrookedSheet({.degrees = 6}));
        EXPECT_NEAR(MeasureAngle(page, Dpi), 0, 0.1) << samples;
        EXPECT_TRUE(IsDark(page, Dpi, Dpi)) << "the square of the print";
    }
}

TEST(JpegScan, BorderIsRemoved) {
    for (const int samples : {1, 3}) {
        ScanningHost host;
        ChooseJpeg(host, samples);
        host.Set("CropDetect", 2);
        const platform::Bitmap page = ScanPicture(host, CrookedSheet({}));
        for (int y = 0; y < page.height; ++y)
            for (const int x : {0, Dpi / 3, page.width - 1}) ASSERT_FALSE(IsDark(page, x, y)) << x << ", " << y;
        EXPECT_TRUE(IsDark(page, Dpi * 5 / 4, Dpi)) << "the square of the print";
    }
}

TEST(JpegScan, CutOffStreamGivesAnErrorOrAWholePageAndTheNextOneIsGood) {
    const platform::Sheet sheet = CrookedSheet({});
    ScanningHost host;
    ChooseJpeg(host, 1);
    host.Set("CropDetect", 2);
    const platform::Bitmap good = ScanPicture(host, sheet);
    const std::vector<platform::CommandRecord> commands = host.scanner.Commands();
    const auto& read = std::ranges::find(commands, "IMAGE", &platform::CommandRecord::name)->cdb;
    const unsigned asked = read[6] << 16 | read[7] << 8 | read[8]; // more than the whole stream
    const auto cutAfter = [&](unsigned bytes) {
        host.scanner.SetFault({"IMAGE", {.endOfImage = true, .missingBytes = asked - bytes}, 1, bytes});
    };

    cutAfter(40); // before the frame header
    host.scanner.AddSheet(sheet);
    EXPECT_EQ(host.ScanPage(), PixError::Software);

    cutAfter(1000); // in the pixels
    const platform::Bitmap rest = ScanPicture(host, sheet);
    EXPECT_EQ(rest.height, good.height);
    EXPECT_TRUE(rest.pixels != good.pixels);
    EXPECT_TRUE(ScanPicture(host, sheet).pixels == good.pixels);
}

TEST(JpegScan, BlackAndWhitePagesGoThroughEveryStep) {
    ScanningHost host;
    ChooseJpeg(host, 1);
    host.Choose("Deskew=1, CropDetect=2");
    for (const platform::Rgb colour : {CrookedPaper::Black, CrookedPaper::White}) {
        const platform::Bitmap page = ScanPicture(host, {.painter = [=](platform::Side, int, int) { return colour; }});
        EXPECT_EQ(IsDark(page, page.width / 2, page.height / 2), colour.red == 0);
    }
}
