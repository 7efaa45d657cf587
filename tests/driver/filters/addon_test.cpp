// The text that the driver prints into the image
#include "driver/FilterProcess/steps/steps.h"
#include "platform/makers/kor_addon.h"
#include "platform/makers/kor_jpg_dc.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/filters/jpeg_streams.h"
#include "tests/driver/filters/test_images.h"
#include "tests/driver/scanning_host.h"
#include <set>

namespace {
constexpr int Dpi = 100, Ground = 128;
enum { BlackOnWhite, WhiteOnBlack, BlackOnImage };

using Levels = std::vector<std::vector<int>>; // line by line, 0 is black

Levels LevelsOf(const CImageInfo& image) {
    Levels levels(image.GetHeight());
    for (int y = 0; y < image.GetHeight(); ++y)
        for (int x = 0; x < image.GetWidth(); ++x) {
            const int level =
                image.GetBps() == 1 ? 255 * bool(image.GetBit(x, y)) : image.GetPixelAddress(x, y)[x % image.GetSpp()];
            levels[y].push_back(image.IsWhiteZero() ? 255 - level : level);
        }
    return levels;
}

Levels TurnedClockwise(const Levels& levels, int quarters) {
    if (quarters % 4 == 0) return levels;
    Levels turned(levels.front().size());
    for (auto line = levels.rbegin(); line != levels.rend(); ++line)
        for (size_t x = 0; x < line->size(); ++x) turned[x].push_back((*line)[x]);
    return TurnedClockwise(turned, quarters - 1);
}

// What differs from the ground, and where
struct Stamp {
    int x = 0, y = 0;
    Levels levels;

    explicit Stamp(const Levels& page) : x(int(page.front().size())) {
        const auto isPrinted = [](int level) { return level != Ground; };
        int right = 0;
        for (const auto& line : page) {
            if (std::ranges::none_of(line, isPrinted)) {
                y += levels.empty();
                continue;
            }
            x = std::min(x, int(std::ranges::find_if(line, isPrinted) - line.begin()));
            right = std::max(right, int(line.rend() - std::find_if(line.rbegin(), line.rend(), isPrinted)));
            levels.push_back(line);
        }
        for (auto& line : levels) line = {line.begin() + x, line.begin() + right};
    }
};

ImagePtr GroundImage(int width, int height, int samples = 1) {
    return PaintedImage(
        width, height, [](int, int) { return Ground; }, samples);
}

ADDONINFO Text(const std::string& text, ADDONINFO info = {.lPaperOffsetX = 10, .lPaperOffsetY = 5}) {
    text.copy(info.stAddString, sizeof info.stAddString - 1);
    return info;
}

FilterParameter ParameterWith(const ADDONINFO& info) {
    FilterParameter parameter;
    parameter.ScannerState2 = static_cast<unsigned>(FilterState2::AddOn);
    parameter.lpAddonInfo = std::make_shared<ADDONINFO>(info);
    return parameter;
}

Levels Printed(const ADDONINFO& info, ImagePtr page = GroundImage(220, 200), CRegistryKey* general = nullptr) {
    FilterParameter parameter = ParameterWith(info);
    FilterContext context;
    context.pGeneral = general;
    page->SetResolution(Dpi, Dpi);
    const bool wasWhiteZero = page->IsWhiteZero();
    page = FLTAddon(std::move(page), parameter, context, AllOfPage);
    EXPECT_EQ(page->IsWhiteZero(), wasWhiteZero);
    return LevelsOf(*page);
}

Levels PrintedInBands(const ADDONINFO& info, int width = 220) {
    constexpr int Bands = 25, Lines = 8;
    FilterParameter parameter = ParameterWith(info);
    FilterContext context;
    Levels page;
    for (int i = 0; i < Bands; ++i) {
        ImagePtr band = GroundImage(width, Lines);
        band->SetResolution(Dpi, Dpi);
        const int flags = i == 0 ? FirstBlock : i == Bands - 1 ? LastBlock : 0;
        std::ranges::move(LevelsOf(*FLTAddon(std::move(band), parameter, context, flags)), std::back_inserter(page));
    }
    return page;
}

class AddonTest : FreshMachine, public testing::Test {
protected:
    AddonTest() : FreshMachine(nullptr) {}
};
} // namespace

TEST_F(AddonTest, TextStandsAtItsPlace) {
    CRegistryKey general;
    general.CreateUser("General");
    const struct {
        int x, y, scannerX, scannerY, highest;
        std::pair<int, int> pixel;
    } cases[] = {
        {10, 5, 0, 0, 0, {39, 20}},  {10, 5, 5, -7, 0, {34, 27}}, {0, 10, 0, 0, 30, {0, 118}},
        {0, 40, 0, 0, 30, {0, 157}}, {0, 0, 30, 4, 0, {0, 0}},    {54, 50, 0, 0, 0, {213, 197}}, // cut by the edges
    };
    for (const auto& [x, y, scannerX, scannerY, highest, pixel] : cases) {
        general.SetDword(highest, "Addon Y min");
        const Stamp stamp(Printed(Text("A", {scannerX, scannerY, x, y}), GroundImage(220, 200), &general));
        EXPECT_EQ(std::pair(stamp.x, stamp.y), pixel);
    }
    EXPECT_TRUE(Stamp(Printed(Text("A", {.lPaperOffsetX = 300}))).levels.empty());
    EXPECT_TRUE(Stamp(Printed(Text(""))).levels.empty());
}

TEST_F(AddonTest, TextTurnsOnThePaperAndWithIt) {
    const Stamp upright(Printed(Text("F1")));
    for (int textTurns = 0; textTurns < 4; ++textTurns) {
        ADDONINFO info = Text("F1");
        info.lEndorserOrientation = textTurns + 1;
        info.lEndorserCharacterOrder = textTurns == 1 || textTurns == 2; // as the settings have it
        const Levels asFed = Printed(info);
        const Stamp stamp(asFed);
        EXPECT_EQ(std::pair(stamp.x, stamp.y), std::pair(upright.x, upright.y));
        EXPECT_TRUE(TurnedClockwise(stamp.levels, textTurns) == upright.levels) << textTurns;
        for (int paperTurns = 1; paperTurns < 4; ++paperTurns) {
            info.lDocumentOrientation = paperTurns + 1;
            const Levels page = Printed(info, paperTurns == 2 ? GroundImage(220, 200) : GroundImage(200, 220));
            EXPECT_TRUE(page == TurnedClockwise(asFed, paperTurns)) << textTurns << ", " << paperTurns;
        }
    }
    EXPECT_TRUE(PrintedInBands(Text("F1", {.lEndorserCharacterOrder = 1})) == PrintedInBands(Text("1F", {})));
}

TEST_F(AddonTest, EachTypeLooksTheSameInEachKindOfImage) {
    const Levels onWhite = Printed(Text("W"));
    const Stamp stamp(onWhite);
    const int right = stamp.x + int(stamp.levels.front().size()), bottom = stamp.y + int(stamp.levels.size());
    ASSERT_EQ(stamp.levels.front().front(), 255);
    for (const int type : {BlackOnWhite, WhiteOnBlack, BlackOnImage})
        for (const int bits : {1, 8, 24})
            for (const bool whiteIsZero : {false, true}) {
                ImagePtr page = bits == 1 ? BiLevelImage(Rows(40, std::string(110, '#') + std::string(110, '.')))
                                          : GroundImage(220, 40, bits / 8);
                page->SetWhiteIsZero(whiteIsZero);
                Levels expected = LevelsOf(*page);
                for (int y = stamp.y; y < bottom; ++y)
                    for (int x = stamp.x; x < right; ++x) {
                        const int light = onWhite[y][x], ground = expected[y][x];
                        const int level = std::array{light, 255 - light, ground * light / 255}[type];
                        expected[y][x] = bits == 1 ? 255 * (level >= 128) : level;
                    }
                ADDONINFO info = Text("W");
                info.lEndorserAddonType = type;
                EXPECT_TRUE(Printed(info, std::move(page)) == expected) << type << ", " << bits << ", " << whiteIsZero;
            }
}

TEST_F(AddonTest, FontsHaveTheirSizesAndTheImprintersCharacters) {
    EXPECT_NEAR(Stamp(Printed(Text("A"))).levels.size(), Dpi / 5, 2);
    EXPECT_NEAR(Stamp(Printed(Text("A", {.bEndorserSmallFont = 1}))).levels.size(), Dpi / 7, 2);
    EXPECT_TRUE(Printed(Text("\x7F")) == Printed(Text("\\")));
    std::set<Levels> arrows;
    for (const char* text : {"\x1C", "\x1D", "\x1E", "\x1F", "\x01"}) arrows.insert(Printed(Text(text)));
    EXPECT_EQ(arrows.size(), 5U);
}

TEST_F(AddonTest, OnlyAWholePageGetsTheSuffixAsFarAsItFits) {
    for (const size_t length : {2, 99, 102}) {
        const std::string text(length, 'x');
        EXPECT_TRUE(Printed(Text(text), GroundImage(1200, 200)) == PrintedInBands(Text(text + " - DRIVER -"), 1200));
    }
}

// ---- Through the whole driver ----

namespace {
// A6 lies in the middle of the scan field, whose edge is 100 mm to its left.
void ChooseText(ScanningHost& host, const std::string& kind) {
    host.Choose(kind + ", PageSize=A6");
    host.SetResolution(Dpi);
    host.SetText("EndorserString", "No.<C3>");
    host.Choose("EndorserPrintType=0, EndorserAddonEnable=1, EndorserXOffset=110, EndorserYOffset=20");
}

Levels LevelsOf(const DeliveredPage& page) {
    platform::Bitmap picture = PictureOf(page);
    return LevelsOf(CImageInfo::OnBuffer(picture.width, picture.width * picture.samples, picture.height, 8,
                                         picture.samples, 0, picture.pixels.data(), picture.pixels.size()));
}

// Pixels that are dark in one and light in the other
int CountUnlike(const Levels& page, const Levels& expected) {
    int unlike = 0;
    for (size_t y = 0; y < page.size(); ++y)
        for (size_t x = 0; x < page[y].size(); ++x) unlike += std::abs(page[y][x] - expected[y][x]) > 128;
    return unlike;
}
} // namespace

TEST(AddonScan, FrontsCarryTheTextWithItsCounter) {
    for (const char* kind : {"BitsPerSample=1", "BitsPerSample=8", "BitsPerSample=8, SamplesPerPixel=3",
                             "BitsPerSample=8, Compression=6", "BitsPerSample=8, SamplesPerPixel=3, Compression=6"}) {
        SCOPED_TRACE(kind);
        ScanningHost host;
        ChooseText(host, kind);
        host.Choose("ScanType=Duplex, EndorserIncStart=7");
        host.scanner.AddSheets(std::vector<platform::Sheet>(2));
        const std::vector<DeliveredPage> pages = host.ScanAll();
        ASSERT_EQ(pages.size(), 4U);
        const std::string texts[] = {"No.007", "", "No.008", ""};
        for (size_t i = 0; i < pages.size(); ++i) {
            const Levels page = LevelsOf(pages[i]);
            ImagePtr white = PaintedImage(int(page.front().size()), int(page.size()), [](int, int) { return 255; });
            const ADDONINFO info = Text(texts[i], {.lScannerOffsetX = 393, .lPaperOffsetX = 110, .lPaperOffsetY = 20});
            EXPECT_EQ(CountUnlike(page, Printed(info, std::move(white))), 0) << i;
            EXPECT_EQ(pages[i].Text("LastPageEndorser"), texts[i / 2 * 2]);
        }
    }
}

TEST(AddonScan, TextKeepsItsPlaceOnAPageThatTheScannerTurns) {
    const auto scan = [](int quarters) {
        ScanningHost host;
        ChooseText(host, "BitsPerSample=8");
        host.Set("DataOrientation", quarters + 1);
        host.scanner.AddSheet({.painter = [](platform::Side, int, int y) { // a dark top tells how the paper lies
            return y < platform::UnitsPerInch / 2 ? CrookedPaper::Black : CrookedPaper::White;
        }});
        return LevelsOf(host.ScanAll().at(0));
    };
    const Levels upright = scan(0);
    for (int quarters = 1; quarters < 4; ++quarters) EXPECT_TRUE(TurnedClockwise(scan(quarters), quarters) == upright);
}

TEST(AddonScan, MissingLibraryEndsThePageButNotTheNextScan) {
    const struct {
        const char *library, *function;
    } parts[] = {{koraddon::FileName, koraddon::CreateAddonInstance.name},
                 {korjpgdc::FileName, korjpgdc::CreateJpgDCClassObject.name}};
    for (const auto& [library, function] : parts)
        for (const int code : {PixError::NoLibrary, PixError::IllegalLibrary, PixError::NoMemory}) {
            SCOPED_TRACE(library + std::to_string(code));
            ScanningHost host;
            ChooseText(host, "BitsPerSample=8, Compression=6");
            if (code == PixError::NoLibrary) platform::RemoveLibrary(library);
            if (code == PixError::IllegalLibrary) platform::RemoveExport(library, function);
            if (code == PixError::NoMemory)
                platform::ReplaceExport(library, function, platform::Export(+[]() -> void* { return nullptr; }));
            host.scanner.AddSheet();
            EXPECT_EQ(host.ScanPage(), code);
            EXPECT_EQ(platform::Boxes().size(), code == PixError::NoMemory ? 0U : 1U);
            EXPECT_EQ(GetModuleHandleA(library), nullptr);

            host.Set("EndorserAddonEnable", 0);
            host.scanner.AddSheet();
            EXPECT_EQ(host.ScanAll().size(), 1U);
        }
}
