// The steps that clean a page and those that make it black and white, each on tiny images
#include "driver/FilterProcess/libraries/text_binarizers.h"
#include "driver/FilterProcess/pipeline.h"
#include "driver/FilterProcess/steps/steps.h"
#include "KorClassLib/throw_error.h"
#include "platform/testing.h"
#include "tests/driver/filters/test_images.h"
#include "tests/file_content.h"
#include "tests/thrown_code.h"
#include <algorithm>
#include <gmock/gmock.h>
#include <random>

namespace {
using testing::ElementsAre, testing::StartsWith;
using enum FilterState;

struct Steps : testing::Test {
    // The page through the block pipeline, so many lines at a time
    ImagePtr InBlocks(const CImageInfo& page, FilterParameter parameter, int lines) {
        ImagePtr result = page.CloneFormat();
        int done = 0;
        for (int y = 0; y < page.GetHeight(); y += lines) {
            ImagePtr block = page.Clone();
            block->DeleteLines(0, y);
            block->SetHeight(std::min(lines, block->GetHeight()));
            block = BlockFilterProcess(std::move(block), parameter, context);
            result->Paste(*block, 0, done);
            done += block->GetHeight();
        }
        EXPECT_EQ(done, page.GetHeight());
        return result;
    }
    ImagePtr Binarized(const CImageInfo& grey, FilterParameter parameter) {
        parameter.TrueBitsPerSample = 1;
        FilterContext own;
        return FLTBinarize(grey.Clone(), parameter, own, AllOfPage);
    }

    const bool reset = (platform::Reset(), true);
    FilterContext context;
};

TEST_F(Steps, MedianIsThatOfTheWholePageHoweverItIsCut) {
    std::minstd_rand random;
    for (const auto& [width, height, samples] : {std::tuple{37, 7, 1}, {13, 7, 3}, {5, 1, 1}, {1, 4, 3}}) {
        const ImagePtr page = PaintedImage(
            width, height, [&](int, int) { return random() >> 8; }, samples);
        const auto median = [&](int x, int y) {
            std::vector<int> nine;
            for (const int line : {y - 1, y, y + 1})
                for (const int column : {x / samples - 1, x / samples, x / samples + 1})
                    nine.push_back(page->GetPixelAddress(std::clamp(column, 0, width - 1),
                                                         std::clamp(line, 0, height - 1))[x % samples]);
            std::ranges::sort(nine);
            return nine[4];
        };
        const ImagePtr expected = PaintedImage(width, height, median, samples);
        for (const int lines : {1, 2, 3, 7})
            EXPECT_TRUE(CImageInfo::IsSameImage(*InBlocks(*page, ParameterFor(*page, {Median}), lines), *expected))
                << width << " x " << height << " in blocks of " << lines;
    }
}

TEST_F(Steps, CleaningTakesWhatItIsAskedForAndNothingElse) {
    // clang-format off
    const Rows scanned{"#........#......#",
                       "...#.............",
                       "......#.....##...",
                       "#########........",
                       "##.######...#....",
                       "#########.....#..",
                       "######.##......#.",
                       "...............##"};
    // clang-format on
    const auto changed = [&](std::initializer_list<std::pair<int, int>> pixels) {
        Rows rows = scanned;
        for (const auto& [x, y] : pixels) rows[y][x] = rows[y][x] == '#' ? '.' : '#';
        return rows;
    };
    const std::pair<FilterState, Rows> cases[] = {
        {DustErase, changed({{0, 0}, {9, 0}, {16, 0}, {3, 1}, {2, 4}, {12, 4}})},
        {NotchErase, changed({{6, 2}, {6, 6}})},
        {Median, scanned}};
    for (const auto& [state, expected] : cases)
        for (const int lines : {1, 3, 8}) {
            const ImagePtr page = BiLevelImage(scanned);
            context.m_cfBinFilter.reset();
            EXPECT_EQ(RowsOf(*InBlocks(*page, ParameterFor(*page, {state}), lines)), expected) << lines;
        }
}

TEST_F(Steps, ThinLinesGrowWhicheverBitIsBlack) {
    ImagePtr page = BiLevelImage({"..........", ".#..##....", ".#..##.##.", ".#..##....", ".........."});
    page->SetBlackIsZero(true);
    FilterParameter parameter = ParameterFor(*page);
    parameter.ScannerState2 = static_cast<unsigned>(FilterState2::ThinLine);
    EXPECT_THAT(RowsOf(*FLTBinFilter(std::move(page), parameter, context, AllOfPage)),
                ElementsAre("..........", ".##.##....", ".##.##.##.", ".##.##.##.", ".........."));
}

TEST_F(Steps, PlainBinarisationGoesByBrightnessOrDithers) {
    constexpr int Greys[] = {0, 54, 55, 126, 127, 255};
    const ImagePtr ramp = PaintedImage(6, 1, [&](int x, int) { return Greys[x]; });
    FilterParameter parameter = ParameterFor(*ramp);
    EXPECT_THAT(RowsOf(*Binarized(*ramp, parameter)), ElementsAre("####.."));
    parameter.Brightness = 200;
    parameter.Photo = 0;
    EXPECT_THAT(RowsOf(*Binarized(*ramp, parameter)), ElementsAre("##...."));

    const ImagePtr light = PaintedImage(40, 25, [](int, int) { return 191; });
    int black = 0;
    for (const std::string& row : RowsOf(*Binarized(*light, ParameterFor(*light, {Dither}))))
        black += std::ranges::count(row, '#');
    EXPECT_NEAR(black, 250, 30);
}

TEST_F(Steps, TextEnhancementTakesOddPages) {
    const struct {
        int paper;
        Rows print;
    } pages[] = {{100, {"......#.......##......."}},
                 {255, Rows(80, std::string(61, '.'))},
                 {0, Rows(80, std::string(61, '#'))},
                 {255, {"."}}};
    for (const int mode : {0, 1})
        for (const auto& [paper, print] : pages) {
            const ImagePtr grey = PaintedImage(print[0].size(), print.size(),
                                               [&](int x, int y) { return print[y][x] == '#' ? 0 : paper; });
            FilterParameter parameter = ParameterFor(*grey, {TextEnhanced});
            parameter.TextEnhancedMode = mode;
            EXPECT_EQ(RowsOf(*Binarized(*grey, parameter)), print) << "mode " << mode << ", paper " << paper;
        }
    EXPECT_TRUE(platform::Boxes().empty());
    EXPECT_EQ(FindWindowA(lvlib32::WindowClass, nullptr), nullptr);
}

TEST_F(Steps, TextEnhancementFindsFaintHeadlinesInCoarseAndFineScans) {
    for (const int width : {1650, 4960}) { // A4 at 200 and 600 dpi
        const int stroke = width / 80;
        const auto isPrint = [=](int x) { return x / stroke % 5 == 2; };
        const ImagePtr grey = PaintedImage(width, 200, [=](int x, int) { return isPrint(x) ? 150 : 255; });
        std::string expected;
        for (int x = 0; x < width; ++x) expected += isPrint(x) ? '#' : '.';
        EXPECT_EQ(RowsOf(*Binarized(*grey, ParameterFor(*grey, {TextEnhanced})))[100], expected);
    }
}

TEST_F(Steps, BinariserThatFailsGivesNoPage) {
    const ImagePtr grey = PaintedImage(4, 4, [](int, int) { return 0; });
    FilterParameter parameter = ParameterFor(*grey, {TextEnhanced});
    const FARPROC fail = platform::Export(+[] { return 0; });
    platform::ReplaceExport(lvlib32::FileName, lvlib32::StartLMVNJOB32.name, fail);
    platform::ReplaceExport(brindle::FileName, brindle::Brindle_Bina_Ex.name, fail);
    for (parameter.TextEnhancedMode = 0; parameter.TextEnhancedMode <= 2; ++parameter.TextEnhancedMode)
        EXPECT_EQ(Binarized(*grey, parameter), nullptr) << parameter.TextEnhancedMode;
    ASSERT_EQ(platform::Boxes().size(), 1U);
    EXPECT_THAT(platform::Boxes()[0].text, StartsWith("No Code Here FilterProcess : "));
}

TEST_F(Steps, BinariserIsJudgedByItsPageAndNotByItsAnswer) {
    static ExportPointer<lvlib32::LMVNBinarize32> binarize;
    binarize = CFilterLibrary(lvlib32::FileName).GetProc(lvlib32::LMVNBinarize32);
    const auto use = [](ExportPointer<lvlib32::LMVNBinarize32> function) {
        platform::ReplaceExport(lvlib32::FileName, lvlib32::LMVNBinarize32.name, platform::Export(function));
    };
    const ImagePtr grey = PaintedImage(9, 3, [](int x, int) { return x < 3 ? 0 : 250; });
    FilterParameter parameter = ParameterFor(*grey, {TextEnhanced});
    parameter.TextEnhancedMode = 0;
    use([](int job, const lvlib32::Images* images) { return binarize(job, images), 0; });
    EXPECT_EQ(RowsOf(*Binarized(*grey, parameter)), Rows(3, "###......"));
    use([](int, const lvlib32::Images*) { return 1; });
    EXPECT_EQ(Binarized(*grey, parameter), nullptr);
}

TEST_F(Steps, WithoutMemoryThereIsNoPageOrTheRightOne) {
    const ImagePtr grey = PaintedImage(9, 3, [](int x, int) { return x < 3 ? 0 : 250; });
    for (const int mode : {0, 1})
        for (int allocation = 1, error = -1; error != 0; ++allocation) {
            FilterParameter parameter = ParameterFor(*grey, {Median, TextEnhanced, DustErase});
            parameter.TrueBitsPerSample = 1;
            parameter.TextEnhancedMode = mode;
            FilterContext own;
            ImagePtr page = grey->Clone();
            FreeSpareBlocks();
            platform::FailAllocation(allocation);
            error = ThrownCode([&] { page = PageFilterProcess(std::move(page), parameter, own); });
            platform::FailAllocation(0);
            if (error == 0) {
                EXPECT_GT(allocation, 5);
                EXPECT_EQ(RowsOf(*page), Rows(3, "###......"));
            } else {
                ASSERT_EQ(error, PixError::NoMemory);
            }
        }
}

TEST_F(Steps, ExposureGoesByTheMiddleOfThePage) {
    // Print of 40 on paper of 160, inside a black frame that is the larger part
    const auto grey = [](int x, int y) { return x < 2 || x > 7 || y < 2 || y > 7 ? 0 : x == 4 ? 40 : 160; };
    const auto expose = [&](int flags) {
        ImagePtr page = PaintedImage(10, 10, grey);
        FilterParameter parameter = ParameterFor(*page);
        parameter.Brightness = -3;
        parameter.NegaPosi = 2;
        parameter.NegaPosiJudge = -1;
        EXPECT_NE(FLTGamma(std::move(page), parameter, context, flags), nullptr);
        return std::pair(parameter.Brightness, parameter.NegaPosiJudge);
    };
    EXPECT_EQ(expose(AllOfPage), std::pair(255 - 100, 0));
    EXPECT_EQ(expose(FirstBlock), std::pair(-3, -1));

    CRegistryKey general;
    general.CreateUser("General");
    general.SetDword(100, "AE Area [%]");
    general.SetString("bins.txt", "Hist File");
    context.pGeneral = &general;
    context.moduleName = "Shared Files";
    EXPECT_EQ(expose(AllOfPage).second, 1);
    EXPECT_THAT(FileContent("C:\\Program Files\\Orvik Electronics\\Shared Files\\bins.txt"), StartsWith("64\n0\n"));

    platform::RemoveLibrary(korip::FileName);
    EXPECT_EQ(expose(AllOfPage), std::pair(-3, -1));
}

TEST_F(Steps, TwelveBitSamplesBecomeWordsWithTheEvenOnesFirst) {
    unsigned char packed[] = {0x23, 0x61, 0x45, 0x89, 0xC7, 0xAB, 0xEF, 0x0D};
    const ImagePtr words =
        FLT12BitTo16BitB(std::make_unique<CImageInfo>(CImageInfo::OnBuffer(5, 8, 1, 12, 1, 0, packed, sizeof packed)));
    std::vector<int> line;
    for (int x = 0; x < words->GetWidth(); ++x) line.push_back(words->GetWord(x, 0));
    EXPECT_THAT(line, ElementsAre(0x123, 0x789, 0xDEF, 0x456, 0xABC));
}

} // namespace
