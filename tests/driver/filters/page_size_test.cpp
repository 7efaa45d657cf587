// The steps that give a page its place and size, on images alone
#include "driver/FilterProcess/libraries/pexlor.h"
#include "driver/FilterProcess/libraries/width_detect.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "KorClassLib/throw_error.h"
#include "platform/testing.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/filters/test_images.h"
#include "tests/thrown_code.h"
#include <cstring>
#include <gtest/gtest.h>
#include <thread>

namespace {
using enum FilterState;
constexpr int Dpi = 100;

class PageSize : public testing::Test {
protected:
    static void SetUpTestSuite() { platform::Reset(); }
    void TearDown() override { platform::Reset(); }
    ImagePtr Run(FilterStep step, ImagePtr image, int flags = AllOfPage) {
        return step(std::move(image), parameter, context, flags);
    }
    FilterContext context;
    FilterParameter parameter;
};

std::array<int, 4> Numbers(const ImageArea& area) { return {area.x, area.y, area.width, area.height}; }

// Paper on black ground; no two neighbouring samples of it are alike.
ImagePtr PaperAt(const ImageArea& paper, int width, int height, int samples = 1) {
    return PaintedImage(
        width, height,
        [&](int x, int y) {
            const int column = x / samples - paper.x, line = y - paper.y;
            const bool isPaper = column >= 0 && column < paper.width && line >= 0 && line < paper.height;
            return isPaper ? 128 + (x - paper.x * samples + 7 * line) % 128 : 0;
        },
        samples);
}

ImagePtr ImageOf(const platform::Bitmap& picture) {
    const auto sample = [&](int x, int y) { return picture.pixels[y * picture.width * picture.samples + x]; };
    return PaintedImage(picture.width, picture.height, sample, picture.samples);
}

// A 1-bit paper of 13 x 11 with one dot, off the bounds of bytes
Rows DottedPaper(int left = 0, int top = 0, int right = 0, int bottom = 0) {
    Rows rows(top + 11 + bottom, std::string(left + 13 + right, '#'));
    for (int y = 0; y < 11; ++y) rows[top + y].replace(left, 13, y == 9 ? "..........#.." : ".............");
    return rows;
}

TEST_F(PageSize, WithoutDeskewTheImageGetsThePagesLength) {
    const auto fitted = [&](int length) {
        ImagePtr image = BiLevelImage({"#..", ".#."});
        parameter = ParameterFor(*image);
        parameter.Length = length;
        return RowsOf(*Run(FLTPageSize, std::move(image)));
    };
    EXPECT_EQ(fitted(1), (Rows{"#.."}));
    EXPECT_EQ(fitted(3), (Rows{"#..", ".#.", "..."}));
}

TEST_F(PageSize, AutomaticSizeCutsThePaperOutAndTellsWhereItLay) {
    for (const int samples : {1, 3}) {
        ImagePtr image = PaperAt({13, 9, 41, 30}, 70, 50, samples);
        parameter = ParameterFor(*image, {AutoSize});
        parameter.XPosition = 100;
        parameter.BoderMaginMM = 5; // counts in one border mode only
        image = Run(FLTPageSize, std::move(image));
        EXPECT_TRUE(CImageInfo::IsSameImage(*image, *PaperAt({0, 0, 41, 30}, 41, 30, samples)));
        EXPECT_EQ(
            Numbers({parameter.XPosition, parameter.YPosition, parameter.AddScaleWidth, parameter.AddScaleLength}),
            Numbers({113, 9, 41, 30}));
    }
    EXPECT_EQ(RowsOf(*Run(FLTPageSize, BiLevelImage(DottedPaper(5, 2, 9, 3)))), DottedPaper());
}

TEST_F(PageSize, AutomaticSizeWithAMarginOrWithoutPaper) {
    const struct {
        ImageArea paper;
        int millimetres;
        ImageArea page;
    } cases[] = {{{70, 20, 40, 30}, 5, {11, 1, 139, 68}},  // 59 and 19 pixels, as far as the image goes
                 {{70, 20, 40, 30}, -1, {81, 23, 18, 24}}, // into the paper
                 {{70, 20, 40, 30}, -2, {70, 20, 40, 30}}, // which would leave nothing
                 {{}, 0, {0, 4, 150, 90}}};                // all but the lines above and below
    for (const auto& [paper, millimetres, page] : cases) {
        ImagePtr image = PaperAt(paper, 150, 100);
        parameter = ParameterFor(*image, {AutoSize});
        parameter.XRes = 300, parameter.YRes = 100;
        parameter.UpperOffsetLine = 4, parameter.LowerOffsetLine = 6;
        parameter.BorderMode = BorderIsMargin;
        parameter.BoderMaginMM = millimetres;
        image = Run(FLTPreDetectPageSize, std::move(image));
        EXPECT_EQ(Numbers({parameter.XPosition, parameter.YPosition, image->GetWidth(), image->GetHeight()}),
                  Numbers(page));
    }
}

TEST_F(PageSize, AWidthThatIsNotFoundComesFromTheDefaultArea) {
    static constexpr korip::Area OnlyHeight{7, 30, 0, 500};
    korip::AreaDetector* const findHeight = [](const IMAGEINFO*, korip::WidthRecord*) { return &OnlyHeight; };
    platform::ReplaceExport(korip::FileName, "DetectWaku", reinterpret_cast<FARPROC>(findHeight));
    CWidthDetect detector(false);
    detector.SetDefaultArea({1, 2, 3, 4});
    EXPECT_TRUE(detector.Detect({}));
    EXPECT_EQ(Numbers(detector.GetArea()), Numbers({1, 30, 3, 500}));
}

TEST_F(PageSize, BlocksAreNeitherCutNorMaskedAndAutomaticSizeLeavesNoBorderToMask) {
    const auto passes = [&](FilterStep step, int flags, std::initializer_list<FilterState> states) {
        const ImagePtr image = PaperAt({10, 10, 20, 20}, 40, 40);
        parameter = ParameterFor(*image, states);
        parameter.CropDetect = 2;
        return CImageInfo::IsSameImage(*Run(step, image->Clone(), flags), *image);
    };
    EXPECT_TRUE(passes(FLTPreDetectPageSize, FirstBlock, {AutoSize}));
    EXPECT_TRUE(passes(FLTImageMask, LastBlock, {}));
    EXPECT_TRUE(passes(FLTImageMask, AllOfPage, {AutoSize}));
    EXPECT_FALSE(passes(FLTImageMask, FirstBlock | LastBlock, {}));
}

TEST_F(PageSize, TheMaskTakesItsDepthAndColourFromTheRegistry) {
    CRegistryKey general;
    general.CreateUser("General");
    context.pGeneral = &general;
    general.SetDword(1, "Image Mask Inward [mm]");
    general.SetDword(10, "Image Mask Red");
    general.SetDword(30, "Image Mask Blue");
    const ImagePtr image = PaperAt({10, 10, 30, 30}, 50, 50, 3), expected = image->Clone();
    expected->FillOutside({17, 13, 16, 24}, 10, 255, 30);
    parameter = ParameterFor(*image);
    parameter.CropDetect = 2;
    parameter.XRes = 200, parameter.YRes = 100;
    EXPECT_TRUE(CImageInfo::IsSameImage(*Run(FLTImageMask, image->Clone()), *expected));
}

TEST_F(PageSize, DeskewWithAutomaticSizeGivesThePapersSize) {
    ImagePtr image = ImageOf(DrawPaper({.width = 50.8, .length = 76.2, .degrees = 6, .ground = 4}, Dpi));
    parameter = ParameterFor(*image, {Deskew, AutoSize});
    image = Run(FLTPageSize, std::move(image));
    EXPECT_NEAR(image->GetWidth(), 200, 2); // no line that is ground in part
    EXPECT_NEAR(image->GetHeight(), 300, 2);
    EXPECT_EQ(std::pair(parameter.AddScaleWidth, parameter.AddScaleLength),
              std::pair(image->GetWidth(), image->GetHeight()));
    EXPECT_TRUE(parameter.Is(Deskew));
}

TEST_F(PageSize, DeskewOfOneBitPages) {
    const struct {
        const char* name;
        bool isSpread;
        int missingLines, width, length;
        Rows page;
    } cases[] = {{"ground to the right and below", false, 0, 15, 12, DottedPaper(0, 0, 2, 1)},
                 {"the front of a spread keeps to the right", true, 0, 15, 12, DottedPaper(2, 0, 0, 1)},
                 {"missing lines are no paper", false, 20, 13, 30, DottedPaper(0, 0, 0, 19)}};
    for (const auto& [name, isSpread, missingLines, width, length, page] : cases) {
        ImagePtr image = BiLevelImage(DottedPaper(5, 2, 9, 3));
        parameter = isSpread ? ParameterFor(*image, {Deskew, Front, Spread}) : ParameterFor(*image, {Deskew, Front});
        parameter.Length += missingLines;
        parameter.TrueWidth = width, parameter.TrueLength = length;
        image = Run(FLTPageSize, std::move(image));
        EXPECT_EQ(RowsOf(*image), page) << name;
        EXPECT_TRUE(image->IsWhiteZero()) << name;
    }
}

TEST_F(PageSize, ADeskewedImageThatIsSmallerThanThePageIsFilledUpWhite) {
    ImagePtr image = BiLevelImage(DottedPaper(0, 0, 3, 0));
    parameter = ParameterFor(*image, {Deskew});
    parameter.TrueWidth = 50, parameter.TrueLength = 12;
    const Rows page = RowsOf(*Run(FLTPageSize, std::move(image)));
    ASSERT_EQ(page.size(), 12U);
    EXPECT_EQ(page[9], "..........#..###" + std::string(34, '.'));
    EXPECT_EQ(page[11], std::string(50, '.'));
}

TEST_F(PageSize, ImagesTooSmallForPaperAreNotDeskewed) {
    for (const auto& [width, height] : {std::pair{1, 1}, {2, 20}, {40, 1}, {40, 0}}) {
        ImagePtr image = PaperAt({0, 0, width, height}, width, height);
        parameter = ParameterFor(*image, {Deskew});
        image = Run(FLTPageSize, std::move(image));
        ASSERT_TRUE(image);
        EXPECT_EQ(std::pair(image->GetWidth(), image->GetHeight()), std::pair(width, height));
        EXPECT_FALSE(parameter.Is(Deskew));
    }
}

TEST_F(PageSize, WantOfMemoryGivesNoImage) {
    const auto givesImage = [&](FilterState state, int failingAllocation) {
        ImagePtr image = PaperAt({5, 5, 20, 20}, 40, 30);
        parameter = ParameterFor(*image, {state});
        FreeSpareBlocks();
        platform::FailAllocation(failingAllocation);
        return Run(FLTPageSize, std::move(image)) != nullptr;
    };
    EXPECT_FALSE(givesImage(Deskew, 1)); // for the straight image,
    EXPECT_FALSE(givesImage(Deskew, 2)); // for its pixels
    EXPECT_TRUE(givesImage(Deskew, 0));
    int (*const noMemory)() = [] { return int(korip::NoMemory); };
    platform::ReplaceExport(korip::FileName, "IpGetLastError", reinterpret_cast<FARPROC>(noMemory));
    EXPECT_FALSE(givesImage(AutoSize, 0));
}

TEST_F(PageSize, TwoThreadsEachGetTheSizeOfTheirOwnPaper) {
    const auto measure = [](int width) {
        FilterContext own;
        for (int round = 0; round < 30; ++round) {
            ImagePtr image = PaperAt({5, 5, width, 20}, 60, 30);
            FilterParameter page = ParameterFor(*image, {Deskew, AutoSize});
            EXPECT_EQ(FLTSkewCorrection(std::move(image), page, own, AllOfPage)->GetWidth(), width);
        }
    };
    const std::jthread other(measure, 20);
    measure(40);
}

TEST_F(PageSize, TheDeskewLibraryTakesColourInPlanesToo) {
    const ImagePtr pixels = ImageOf(DrawPaper({.width = 40, .length = 50, .degrees = -5, .ground = 2}, Dpi, 3));
    const auto planesOf = [](const CImageInfo& image) {
        auto planes = CImageInfo::Aligned(image.GetWidth(), image.GetHeight(), 8, 3, 1);
        for (int y = 0; y < image.GetHeight(); ++y)
            for (int x = 0; x < 3 * image.GetWidth(); ++x)
                planes.GetPixelAddress(x / 3, y)[x % 3 * planes.Sync()] = image.GetPixelAddress(0, y)[x];
        return planes;
    };
    CImageInfo planes = planesOf(*pixels);
    const ImagePtr straightPixels = pixels->CloneFormat(), straightPlanes = planes.CloneFormat();
    CPexlor library;
    EXPECT_EQ(library.SetMode(*BiLevelImage({"#"}), true), 4);
    EXPECT_EQ(library.SetMode(planes, false), 1);
    ASSERT_EQ(library.Process(*straightPixels, *pixels), 0);
    ASSERT_EQ(library.Process(*straightPlanes, planes), 0);
    EXPECT_NEAR(library.GetSlant(), -5, 0.1);
    const CImageInfo expected = planesOf(*straightPixels);
    const auto near = [](int a, int b) { return std::abs(a - b) <= 1; }; // blocks of other lengths round otherwise
    EXPECT_TRUE(
        std::equal(expected.GetBuffer(), expected.GetBuffer() + expected.GetSize(), straightPlanes->GetBuffer(), near));
}

TEST_F(PageSize, PageRotationTurnsTheFrontClockwiseAndTheBackTheOtherWay) {
    const auto shade = [](int x, int y) { return (x * x * 7 + y * 29 + x * y) % 256; };
    const ImagePtr grey = PaintedImage(13, 10, shade);
    const ImagePtr bits = BiLevelImage(Rows(10, std::string(13, '.')));
    for (int i = 0; i < 13 * 10; ++i) bits->SetBit(i % 13, i / 13, shade(i % 13, i / 13) > 127);
    for (const CImageInfo* const image : {grey.get(), bits.get()})
        for (const bool isFront : {true, false}) {
            parameter = isFront ? ParameterFor(*image, {PageRotation, Front}) : ParameterFor(*image, {PageRotation});
            ImagePtr turned = image->Clone();
            turned->SetResolution(200, 100);
            turned = Run(FLTRotate90, std::move(turned));
            ASSERT_EQ(
                Numbers({turned->GetXResolution(), turned->GetYResolution(), turned->GetWidth(), turned->GetHeight()}),
                Numbers({200, 100, 10, 13}));
            const auto get = image->GetBps() == 1 ? &CImageInfo::GetBit : &CImageInfo::GetByte;
            for (int y = 0; y < 13; ++y)
                for (int x = 0; x < 10; ++x)
                    ASSERT_EQ((*turned.*get)(x, y), isFront ? (*image.*get)(y, 9 - x) : (*image.*get)(12 - y, x));
        }
    EXPECT_EQ(ThrownCode([&] { Run(FLTRotate90, PaintedImage(4, 4, shade, 3)); }), PixError::Software);
    EXPECT_EQ(ThrownCode([&] { Run(FLTRotate90, std::make_unique<CImageInfo>(4, 8, 4, 16, 1, 0)); }),
              PixError::Software);
}
} // namespace
