// What the detectors make of one image: blank or not, its patch code, the direction of its text
#include "driver/FilterProcess/detect/blank_page.h"
#include "driver/FilterProcess/detect/patch_code.h"
#include "driver/FilterProcess/filter_context.h"
#include "driver/FilterProcess/libraries/direction_detect.h"
#include "driver/FilterProcess/libraries/page_detectors.h"
#include "driver/FilterProcess/steps/side_by_side.h"
#include "KorClassLib/throw_error.h"
#include "tests/driver/detection/drawn_images.h"
#include "tests/thrown_code.h"

using namespace testing;
using BlankPage = OnFreshMachine;
using PatchCodes = OnFreshMachine;
using TextDirection = OnFreshMachine;
using SideBySide = OnFreshMachine;

TEST_F(BlankPage, GoesByTheBlackInItsMiddleInEveryForm) {
    const auto side = [] { return DrawnSide(50, 50); }; // its middle has 1600 square millimetres
    const struct {
        const char* name;
        DrawnSide side;
        bool isBlank;
    } cases[] = {{"dust", side().Dust(), true},
                 {"just below 2 per mille", side().Black(20, 20, 3, 1), true},
                 {"just above", side().Black(20, 20, 3.5, 1), false},
                 {"shadows at the edges", side().Black(0, 0, 50, 4).Black(46, 0, 4, 50), true},
                 {"all black", side().Black(0, 0, 50, 50), false}};
    for (const auto& [name, drawn, isBlank] : cases)
        for (const ImagePtr& image : {BiLevelImage(drawn), GreyImage(drawn)})
            for (const bool whiteIsZero : {true, false}) {
                image->SetWhiteIsZero(whiteIsZero);
                EXPECT_EQ(IsBlankPage(*image, 2, 128, nullptr), isBlank) << name << ", " << image->GetBps();
            }
}

// Not by its share of dark samples: yellow paper has no blue, and cyan print only little red.
TEST_F(BlankPage, InColourGoesByBrightness) {
    constexpr struct {
        const char* name;
        std::array<unsigned char, 3> paper, print;
        bool isBlank;
    } Cases[] = {{"cyan print", {255, 255, 255}, {0, 150, 220}, false},
                 {"blank yellow paper", {250, 225, 40}, {250, 225, 40}, true},
                 {"pale print", {255, 255, 255}, {255, 190, 190}, true}};
    const platform::Bitmap drawn = DrawnSide(50, 50).Black(20, 20, 5, 1).Picture(); // 3 per mille of its middle
    for (const auto& [name, paper, print, isBlank] : Cases)
        for (const int order : {0, 1}) {
            const int nextColour = order == 1 ? drawn.width : 1, nextPixel = order == 1 ? 1 : 3;
            CImageInfo image(drawn.width, (order == 1 ? 1 : 3) * drawn.width, drawn.height, 8, 3, order);
            for (int i = 0; i < drawn.width * drawn.height; ++i)
                for (int colour = 0; colour < 3; ++colour)
                    image.GetBuffer()[i / drawn.width * 3 * drawn.width + i % drawn.width * nextPixel +
                                      colour * nextColour] = (drawn.pixels[i] < 128 ? print : paper)[colour];
            EXPECT_EQ(IsBlankPage(image, 2, 128, nullptr), isBlank) << name << ", " << order;
        }
}

TEST_F(BlankPage, TheRegistrySaysHowMuchBorderIsLeftOut) {
    CRegistryKey general;
    general.CreateUser("General");
    const ImagePtr shadow = BiLevelImage(DrawnSide(50, 50).Black(0, 0, 50, 4));
    const ImagePtr print = BiLevelImage(DrawnSide(50, 50).Black(10, 10, 10, 10));
    for (const auto& [percent, isBlank] : {std::pair(0u, false), {9u, true}, {70u, true}}) { // 70 leaves no page
        general.SetDword(percent, "IsBlankPage inner value");
        EXPECT_EQ(IsBlankPage(*shadow, 2, 128, &general), isBlank) << percent;
        EXPECT_FALSE(IsBlankPage(*print, 2, 128, &general)) << percent;
    }
}

namespace {
int PatchOf(CImageInfo& image, int edge, int types = 63) {
    return DetectPatchCode(image, {image.GetWidth(), image.GetHeight(), Turn(), Turn::OfSetting(edge), types}, 0);
}
} // namespace

TEST_F(PatchCodes, EachIsFoundWhenItIsAllowed) {
    int bit = 1;
    for (const auto& [bars, type] : {std::pair("WWnn", PATCH_I),
                                     {"WnnW", PATCH_II},
                                     {"WnWn", PATCH_III},
                                     {"nWWn", PATCH_IV},
                                     {"nWnW", PATCH_TRANSFER},
                                     {"nnWW", PATCH_VI}}) {
        const ImagePtr image = BiLevelImage(DrawnSide(90, 50).Patch(bars));
        EXPECT_EQ(PatchOf(*image, 1, bit), type) << bars;
        EXPECT_EQ(PatchOf(*image, 1, ~bit), 0) << bars;
        bit *= 2;
    }
}

TEST_F(PatchCodes, AreFoundCrookedAndInEitherPolarity) {
    const ImagePtr image = BiLevelImage(DrawnSide(90, 60).Patch("WnWn").Turn(6));
    EXPECT_EQ(PatchOf(*image, 1), PATCH_III);
    image->SetWhiteIsZero(false);
    EXPECT_EQ(PatchOf(*image, 1), PATCH_III);
}

TEST_F(PatchCodes, AreFoundOnASpeckledCopy) {
    const ImagePtr image = BiLevelImage(DrawnSide(90, 50).Patch("WnWn"));
    for (unsigned at = 0; at < image->GetSize(); ++at) image->GetBuffer()[at] ^= at % 5 ? 0 : 1 << at / 5 % 8;
    EXPECT_EQ(PatchOf(*image, 1), PATCH_III);
}

TEST_F(PatchCodes, OtherPrintIsNone) {
    for (const DrawnSide& side : {DrawnSide(90, 60).Patch("WWWn"), DrawnSide(90, 60).Patch("WnWnn"),
                                  DrawnSide(90, 60).Barcode(korbar::Code39, "PATCH", 10, 10, true)})
        EXPECT_EQ(PatchOf(*BiLevelImage(side), 1), 0);
}

TEST_F(PatchCodes, TheBandLiesAlongTheNamedEdge) {
    platform::ReplaceExport(
        korip::FileName, korip::GetPatchSearchArea.name,
        platform::Export(+[](int, int, int* depth, int* side, int* start) { *depth = 300, *side = 100, *start = 50; }));
    constexpr ImageArea Whole{0, 0, 2000, 3000};
    const struct {
        int edge;
        ImageArea image;
        POINT margin;
        std::vector<int> band;
    } cases[] = {{korip::TopEdge, Whole, {}, {100, 50, 1900, 350}},
                 {korip::RightEdge, Whole, {}, {1650, 100, 1950, 2900}},
                 {korip::BottomEdge, Whole, {}, {100, 2650, 1900, 2950}},
                 {korip::LeftEdge, Whole, {}, {50, 100, 350, 2900}},
                 {korip::TopEdge, Whole, {20, 30}, {100, 50, 1900, 380}},
                 {korip::TopEdge, Whole, {-20, -70}, {80, 0, 1920, 350}},
                 {korip::TopEdge, {500, 200, 1000, 1000}, {}, {0, 0, 1000, 150}},
                 {korip::TopEdge, {0, 350, 2000, 1000}, {}, {}}};
    for (const auto& [edge, image, margin, band] : cases) {
        CPatchCodeDetect detector(edge, 0);
        const RECT* const area = detector.SetSearchArea({100, 100}, {2000, 3000}, image, margin);
        EXPECT_EQ((area ? std::vector{area->left, area->top, area->right, area->bottom} : std::vector<int>()), band);
    }
}

TEST_F(TextDirection, IsNotGuessedWithoutText) {
    int degrees = 90;
    EXPECT_NE(CDirectionDetect().Recognize(*BiLevelImage(DrawnSide(50, 50).Dust())->GetHeader(), degrees), 0);
    EXPECT_EQ(degrees, 0);
}

TEST_F(TextDirection, IsNotGuessedFromBareCapitals) {
    const DrawnSide side = DrawnSide().Text(10, 0, "FIRST SECOND THIRD FOURTH ");
    int degrees = 0;
    EXPECT_NE(CDirectionDetect().Recognize(*BiLevelImage(side)->GetHeader(), degrees), 0) << degrees;
}

TEST_F(TextDirection, IsNotGuessedFromAPicture) {
    DrawnSide picture;
    for (int row = 0; row < 200; ++row) // dots that run together towards the foot
        for (int column = 0; column < 120; ++column) {
            const double size = 0.2 + row * 0.002 + (row * 7 + column * 13) % 11 * 0.03;
            picture.Black(15 + column * 0.6, 15 + row * 0.6, size, size);
        }
    int degrees = 0;
    EXPECT_NE(CDirectionDetect().Recognize(*BiLevelImage(picture)->GetHeader(), degrees), 0) << degrees;
}

// As in Russian and Greek
TEST_F(TextDirection, MoreStrokesMayReachBelowTheLineThanAbove) {
    for (const int turn : {0, 90, 180, 270}) {
        const DrawnSide side = DrawnSide().Text(10, 0, "a sunny morning, a grey pony, a happy gypsy. ").Turn(turn);
        int degrees = -1;
        EXPECT_EQ(CDirectionDetect().Recognize(*BiLevelImage(side)->GetHeader(), degrees), 0);
        EXPECT_EQ(degrees, turn);
    }
}

// Figures stand one below the other like letters side by side, and a 1 is narrow.
TEST_F(TextDirection, ATableOfFiguresIsNotLaidOnItsSide) {
    DrawnSide table;
    for (int row = 0; row < 40; ++row)
        for (int digit = 0; digit < 24; ++digit) {
            const double indent = (digit + row) % 3 == 0 ? 0.5 : 0;
            table.Black(10 + digit * 2 + digit / 4 * 4 + indent, 10 + row * 2.9, 1.6 - indent, 2.4);
        }
    int degrees = 0;
    EXPECT_NE(CDirectionDetect().Recognize(*BiLevelImage(table)->GetHeader(), degrees), 0) << degrees;
}

namespace {
ImagePtr Filled(int width, int height, int bits, int samples, int order, unsigned char value) {
    auto image = std::make_unique<CImageInfo>(CImageInfo::Aligned(width, height, bits, samples, order));
    std::fill_n(image->GetBuffer(), image->GetSize(), value);
    return image;
}
std::vector<int> BytesOf(const ImagePtr& image) {
    return {image->GetBuffer(), image->GetBuffer() + image->GetLineBytes() * image->GetHeight()};
}
} // namespace

TEST_F(SideBySide, JoinsPagesOfDifferentLength) {
    const FilterContext context;
    const auto joined = [&](ImagePtr left, ImagePtr right, bool byteAligned = true) {
        return BytesOf(CheckEdgeStrips(std::move(left), std::move(right), byteAligned, context));
    };
    EXPECT_THAT(joined(Filled(5, 2, 1, 1, 0, 0xAA), Filled(6, 1, 1, 1, 0, 0x0F)), ElementsAre(0xA8, 0x60, 0xAF, 0xE0));
    EXPECT_THAT(joined(Filled(1, 1, 8, 1, 0, 7), Filled(2, 2, 8, 1, 0, 9), false), ElementsAre(7, 9, 9, 0, 0, 9, 9, 0));
    EXPECT_THAT(joined(Filled(1, 1, 8, 3, 0, 7), Filled(1, 1, 8, 3, 0, 9)), ElementsAre(7, 7, 7, 9, 9, 9));
    EXPECT_THAT(joined(Filled(1, 1, 8, 3, 1, 7), Filled(1, 1, 8, 3, 1, 9)), ElementsAre(7, 9, 7, 9, 7, 9));
    EXPECT_THAT(joined(nullptr, Filled(4, 1, 8, 1, 0, 9)), ElementsAre(9, 9, 9, 9));
    EXPECT_EQ(ThrownCode([&] { joined(Filled(8, 1, 1, 1, 0, 0), Filled(8, 1, 8, 1, 0, 0)); }), PixError::Software);
}
