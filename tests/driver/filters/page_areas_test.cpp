// Which part of its sheet a host gets
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/scanning_host.h"

namespace {
using platform::Bitmap;
const std::string Kinds[] = {"BitsPerSample=1", "BitsPerSample=8", "SamplesPerPixel=3",
                             "BitsPerSample=8, Compression=6"};

// ---- A sheet comes whole ----

// Black marks between 1 and 3 mm from each edge
platform::Sheet MarkedSheet(double width, double length) {
    CrookedPaper paper{.width = width, .length = length};
    paper.print = [=](double x, double y) {
        const double aside = std::min(x, width - x), above = std::min(y, length - y);
        const double inside = std::min(aside, above), along = std::max(aside, above);
        return inside >= 1 && inside < 3 && std::fmod(along, 8) < 3 ? CrookedPaper::Black : CrookedPaper::White;
    };
    platform::Sheet sheet = CrookedSheet(paper, 300);
    sheet.width = platform::UnitsFromMillimetres(width);
    sheet.length = platform::UnitsFromMillimetres(length);
    return sheet;
}

// White lines from each edge to the marks: left, right, top, bottom
std::array<int, 4> LinesBeforeMarks(const Bitmap& page) {
    const auto count = [&](int size, int lineLength, const auto& isDark) {
        int lines = 0;
        const auto isWhite = [&](int line) {
            for (int i = 0; i < lineLength; ++i)
                if (isDark(line, i)) return false;
            return true;
        };
        while (lines < size && isWhite(lines)) ++lines;
        return lines;
    };
    const auto column = [&](int x, int y) { return IsDark(page, x, y); };
    const auto columnFromRight = [&](int x, int y) { return IsDark(page, page.width - 1 - x, y); };
    const auto line = [&](int y, int x) { return IsDark(page, x, y); };
    const auto lineFromBottom = [&](int y, int x) { return IsDark(page, x, page.height - 1 - y); };
    return {count(page.width, page.height, column), count(page.width, page.height, columnFromRight),
            count(page.height, page.width, line), count(page.height, page.width, lineFromBottom)};
}

TEST(WholeSheet, Comes) {
    const struct {
        double width, length;
        int dpi;
        std::vector<const char*> works;
    } sheets[] = {{14, 80, 100, {"", ", Deskew=1"}},
                  {105, 148, 300, {"", ", Deskew=1"}},
                  {279.4, 431.8, 100, {", Deskew=1, BarcodeEnable=1", ", PatchcodeEnable=1, DetectJobSep=Scan"}}};
    for (const auto& [width, length, dpi, works] : sheets) {
        const platform::Sheet sheet = MarkedSheet(width, length);
        for (const std::string& kind : Kinds)
            for (const char* const method : {"2", "1"})
                for (const char* const work : works) {
                    const std::string settings = kind + ", XResolution=" + std::to_string(dpi) +
                                                 ", TagAutoSize=1, TagAutoSizeMedthod=" + method + work;
                    SCOPED_TRACE(std::to_string(width) + " mm: " + settings);
                    ScanningHost host;
                    host.Choose(settings);
                    host.scanner.AddSheet(sheet);
                    ASSERT_EQ(host.ScanPage(), 0);
                    const Bitmap page = PictureOf(host.page);
                    EXPECT_NEAR(page.width, width * dpi / MillimetresPerInch, 2);
                    EXPECT_NEAR(page.height, length * dpi / MillimetresPerInch, 2);
                    for (const int white : LinesBeforeMarks(page)) EXPECT_NEAR(white, dpi / MillimetresPerInch, 2);
                }
    }
}

// ---- A host gets the area that it sets ----

// Blocks of 3 mm, no two neighbourhoods alike, within a white border
platform::Sheet PatternedSheet(CrookedPaper paper) {
    paper.print = [=](double x, double y) {
        constexpr double Border = 5, Block = 3;
        if (std::min({x, y, paper.width - x, paper.length - y}) < Border) return CrookedPaper::White;
        const unsigned block = unsigned(x / Block) * 7919 + unsigned(y / Block) * 104729;
        return (block ^ block >> 5) % 3 == 0 ? CrookedPaper::Black : CrookedPaper::White;
    };
    return CrookedSheet(paper, 300);
}

struct Area {
    int x, y, width, length; // pixels
};

// The share of pixels that are not those of the page there, or a pixel beside it
double Difference(const Bitmap& part, const Bitmap& page, const Area& area) {
    double least = 1;
    for (const int right : {-1, 0, 1})
        for (const int down : {-1, 0, 1}) {
            int different = 0, compared = 0;
            for (int y = std::max(-area.y - down, 0); y < part.height && area.y + down + y < page.height; ++y)
                for (int x = std::max(-area.x - right, 0); x < part.width && area.x + right + x < page.width; ++x)
                    ++compared, different += IsDark(part, x, y) != IsDark(page, area.x + right + x, area.y + down + y);
            least = std::min(least, double(different) / std::max(compared, 1));
        }
    return least;
}

TEST(ScanArea, IsThatPartOfThePage) {
    const CrookedPaper A6{.width = 105, .length = 148}, Crooked{.width = 105, .length = 148, .degrees = 2},
        Small{.width = 80, .length = 100}, Large{.width = 160, .length = 200};
    const struct {
        const char* name;
        CrookedPaper paper;
        const char* pageSize;
    } sheets[] = {{"as large as its page", A6, "A6"},
                  {"smaller", Small, "A6"},
                  {"larger", Large, "A6"},
                  {"crooked", Crooked, "A5"}};
    const Area areas[] = {{80, 100, 200, 180}, {250, 60, 163, 400}};
    const char* const turns[] = {"Portrait", "Landscape", "180-Degrees", "270-Degrees"}; // one for each kind
    for (const auto& [name, paper, pageSize] : sheets) {
        const platform::Sheet sheet = PatternedSheet(paper);
        for (const char* const work : {"", ", Deskew=1", ", CropDetect=2", ", Deskew=1, CropDetect=2"})
            for (int form = 0; form < 4; ++form) {
                const std::string settings =
                    Kinds[form] + ", PageSize=" + pageSize + work + ", DataOrientation=" + turns[form];
                SCOPED_TRACE(std::string(name) + ": " + settings);
                ScanningHost host;
                host.Choose(settings + ", XResolution=100");
                const auto scan = [&] {
                    host.scanner.AddSheet(sheet);
                    EXPECT_EQ(host.ScanPage(), 0);
                    return PictureOf(host.page);
                };
                const Bitmap page = scan();
                for (const Area& area : areas) {
                    const std::pair<const char*, int> places[] = {
                        {"XPosition", 0},           {"YPosition", 0},
                        {"ImageWidth", area.width}, {"ImageLength", area.length},
                        {"XPosition", area.x},      {"YPosition", area.y}};
                    for (const auto& [setting, pixels] : places) host.Set(setting, pixels);
                    const Area got{host.Get("XPosition"), host.Get("YPosition"), host.Get("ImageWidth"),
                                   host.Get("ImageLength")};
                    const Bitmap part = scan();
                    EXPECT_EQ(std::pair(part.width, part.height), std::pair(got.width, got.length));
                    EXPECT_LT(Difference(part, page, got), 0.02) << got.x << ", " << got.y;
                }
            }
    }
}

// A negative margin leaves 64 pixels of it, on a turned page the same as on an upright one.
TEST(ScanArea, ThatIsShrunkIsTheSamePartOfATurnedPage) {
    const platform::Sheet sheet = PatternedSheet({.width = 105, .length = 148});
    for (const char* const turn : {"Portrait", "Landscape", "180-Degrees", "270-Degrees"}) {
        ScanningHost host;
        host.Choose(std::string("BitsPerSample=8, PageSize=A6, XResolution=100, DataOrientation=") + turn);
        host.scanner.AddSheets({sheet, sheet});
        ASSERT_EQ(host.ScanPage(), 0);
        const Bitmap page = PictureOf(host.page);
        host.SetNumbers("ImageWidth=90, ImageLength=90, XPosition=150, YPosition=120, Marginmm=-5");
        ASSERT_EQ(host.ScanPage(), 0);
        const Bitmap part = PictureOf(host.page);
        EXPECT_EQ(std::pair(part.width, part.height), std::pair(64, 64));
        EXPECT_LT(Difference(part, page, {150 + 19, 120 + 19, 64, 64}), 0.02) << turn;
    }
}

TEST(ScanArea, ReadsAsTheWholeFieldBeforeItsSizeIsFound) {
    ScanningHost host;
    for (const auto& [turn, width, length] : {std::tuple("Portrait", 1200, 1700), {"Landscape", 1700, 1200}}) {
        host.Choose(std::string("XResolution=100, TagAutoSize=1, DataOrientation=") + turn);
        EXPECT_NEAR(host.Get("ImageWidth"), width, 3) << turn;
        EXPECT_NEAR(host.Get("ImageLength"), length, 3) << turn;
    }
}
} // namespace
