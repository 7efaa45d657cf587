// The libraries' search for paper, with what real scans have on and around it
#include "platform/makers/paper_turn.h"
#include "platform/makers/sheet_on_page.h"
#include "tests/driver/filters/crooked_paper.h"
#include <gtest/gtest.h>
#include <random>

namespace {
using platform::Bitmap;
constexpr int Dpi = 100, Width = 400, Length = 500;
constexpr double Pixel = MillimetresPerInch / Dpi;

platform::Raster RasterOf(Bitmap& picture) {
    return {picture.pixels.data(), picture.width * picture.samples, picture.width, picture.height, 8 * picture.samples};
}

// `isDark` gets pixels from the paper's top left corner.
CrookedPaper PaperWith(double degrees, std::function<bool(double x, double y)> isDark = {}) {
    return {Width * Pixel, Length * Pixel, degrees, 10, [isDark](double x, double y) {
                return isDark && isDark(x / Pixel, y / Pixel) ? CrookedPaper::Black : CrookedPaper::White;
            }};
}

// Pixels at both ends that show ground beside the paper, and do not count
int StairsOf(double degrees) { return degrees == 0 ? 0 : 2; }

void Repaint(Bitmap& picture, auto level) {
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x) {
            std::uint8_t& pixel = picture.pixels[y * picture.width + x];
            pixel = std::uint8_t(level(x, y, pixel));
        }
}

// As large as the paper
Bitmap Painted(auto level) {
    Bitmap picture{Width, Length, 1, std::vector<std::uint8_t>(Width * Length)};
    Repaint(picture, [&](int x, int y, int) { return level(x, y); });
    return picture;
}

// Noise, a speck and the streak of dust on the glass
void SoilGround(Bitmap& picture) {
    std::minstd_rand noise;
    Repaint(picture, [&](int x, int y, int level) {
        if (x == 200 || x == 201 || (x >= 5 && x < 17 && y >= 100 && y < 112)) return 220;
        return level ? level : int(noise() % 75);
    });
}

TEST(PaperEdges, AngleAndSizeAreThoseOfThePaper) {
    const auto hideCorners = [](Bitmap& picture) { // behind an upright frame of the paper's size
        Repaint(picture, [&](int x, int y, int level) {
            return std::abs(2 * x - picture.width) < Width && std::abs(2 * y - picture.height) < Length ? level : 0;
        });
    };
    const struct {
        const char* name;
        std::function<bool(double x, double y)> isDark;
        std::function<void(Bitmap&)> spoil;
    } cases[] = {{"blank"},
                 {"soiled ground", {}, SoilGround},
                 {"corners folded in", [](double x, double y) { return x + y < 90 || x + y > Width + Length - 60; }},
                 {"dark print over the edges",
                  [](double x, double y) { return (x > 250 && y < 200) || (y > 300 && x < y / 4); }},
                 {"corners hidden", {}, hideCorners}};
    for (const auto& [name, isDark, spoil] : cases)
        for (const double degrees : {0.0, 1.5, -9.0}) {
            SCOPED_TRACE(name + (" at " + std::to_string(degrees)));
            Bitmap picture = DrawPaper(PaperWith(degrees, isDark), Dpi);
            if (spoil) spoil(picture);
            const auto paper = FindPaper(RasterOf(picture));
            ASSERT_TRUE(paper);
            EXPECT_NEAR(paper->angle * 180 / std::numbers::pi, degrees, degrees == 0 ? 0 : 0.05);
            EXPECT_NEAR(paper->width, Width - StairsOf(degrees), 2);
            EXPECT_NEAR(paper->height, Length - StairsOf(degrees), 2);
        }
}

// But straight paper on grey ground looks like a picture on a grey card: there the ground stays.
TEST(PaperEdges, DarkPaperIsNoGroundAndGreyGroundNoPaper) {
    const auto isTitle = [](double x, double y) { return y > 40 && y < 52 && x > 50 && x < 250 && int(x) % 10 < 3; };
    const struct {
        const char* name;
        std::function<double(double x, double y)> level; // of the paper's pixels
        int ground = 0, rise = 0;                        // of its tone, from left to right
    } cases[] = {
        {"grey ground", [](double, double) { return 255; }, 85},
        {"grey ground that gets lighter", [](double, double) { return 255; }, 65, 20},
        {"ground that is nearly black", [](double, double) { return 255; }, 18},
        {"photograph with a dark foot", [](double, double y) { return y < 400 ? 200 : 60; }, 25},
        {"night sky", [](double, double y) { return std::min(25 + y, 255.0); }},
        {"black band with a title", [&](double x, double y) { return y > 90 || isTitle(x, y) ? 255 : 0; }, 30},
        {"dark paper with a title", [&](double x, double y) { return isTitle(x, y) ? 255 : 40; }},
        {"label on brown paper", [](double x, double y) { return x > 90 && x < 290 && y > 90 && y < 190 ? 255 : 90; }},
        {"picture on a dark card",
         [](double x, double y) { return x > 40 && x < 360 && y > 60 && y < 460 ? 230 : 40; }},
        {"picture on a grey card",
         [](double x, double y) { return x > 40 && x < 360 && y > 60 && y < 460 ? 230 : 90; }},
        {"picture up to the edges of a dark card", [](double, double y) { return y > 60 && y < 460 ? 230 : 40; }},
        {"torn across", [](double x, double y) { return y < Length - std::abs(x - 200) / 3 ? 255 : 0; }}};
    for (const auto& [name, level, ground, rise] : cases)
        for (const double degrees : {0.0, -6.0}) {
            SCOPED_TRACE(name + (" at " + std::to_string(degrees)));
            CrookedPaper paper = PaperWith(degrees);
            paper.print = [&](double x, double y) {
                return platform::Rgb{.green = std::uint8_t(level(x / Pixel, y / Pixel))};
            };
            Bitmap picture = DrawPaper(paper, Dpi);
            std::minstd_rand noise;
            Repaint(picture, [&](int x, int, int pixel) {
                return pixel || !ground ? pixel : ground + rise * x / picture.width + int(noise() % 9);
            });
            const auto found = FindPaper(RasterOf(picture));
            ASSERT_TRUE(found);
            const bool keepsGround = ground > 24 && degrees == 0;
            EXPECT_NEAR(found->angle * 180 / std::numbers::pi, degrees, 0.05);
            EXPECT_NEAR(found->width, keepsGround ? picture.width : Width - StairsOf(degrees), 2);
            EXPECT_NEAR(found->height, keepsGround ? picture.height : Length - StairsOf(degrees), 2);
        }
}

// Where no ground shows, nothing but the gaps between its letters tells that it is no paper.
TEST(PaperEdges, ALineOfLightPrintIsNoPaperOnItsDarkCard) {
    CrookedPaper card = PaperWith(0);
    card.ground = 0;
    card.print = [](double x, double y) {
        const double across = x / Pixel, down = y / Pixel;
        const bool isLetter =
            across > 50 && across < 250 && int(across) % 16 < 9 && down > 60 + across / 30 && down < 90 + across / 30;
        return platform::Rgb{.green = std::uint8_t(isLetter ? 220 : 40)};
    };
    Bitmap picture = DrawPaper(card, Dpi);
    const auto paper = FindPaper(RasterOf(picture));
    ASSERT_TRUE(paper);
    EXPECT_EQ(std::pair(paper->width, paper->height), std::pair(Width, Length));
}

// As the scanner shows tones in black and white; in the end each pixel is black or white.
void Dither(Bitmap& picture) {
    std::vector<double> carried(picture.width + 2); // to the next line; one more pixel at each end
    double right = 0, belowRight = 0;
    Repaint(picture, [&](int x, int, int level) {
        const double wanted = level + carried[x + 1] + right;
        const int dot = wanted >= 128 ? 255 : 0;
        const double rest = (wanted - dot) / 16;
        right = 7 * rest;
        carried[x] += 3 * rest;
        carried[x + 1] = 5 * rest + belowRight;
        belowRight = rest;
        return dot;
    });
}

std::vector<std::uint8_t> BitsOf(const Bitmap& picture, int lineBytes) {
    std::vector<std::uint8_t> bits(size_t(lineBytes) * picture.height);
    for (int y = 0; y < picture.height; ++y)
        for (int x = 0; x < picture.width; ++x)
            if (picture.pixels[y * picture.width + x]) bits[y * lineBytes + x / 8] |= 0x80 >> x % 8;
    return bits;
}

std::optional<platform::PaperPlace> FindInBlackAndWhite(const Bitmap& picture, const platform::PageArea& page) {
    const int lineBytes = (picture.width + 7) / 8;
    std::vector<std::uint8_t> bits = BitsOf(picture, lineBytes);
    return FindPaper({bits.data(), lineBytes, picture.width, picture.height, 1}, page);
}

TEST(PaperEdges, InBlackAndWhiteACrookedSheetComesWithoutTheGroundInItsBox) {
    const struct {
        const char* name;
        int (*level)(double x, double y);
        int wider, longer; // than the paper: where dark print hides an edge, the box tells it
    } cases[] = {{"tone", [](double, double) { return 100; }, -3, -3},
                 {"white below a dark head", [](double, double y) { return y < 100 ? 0 : 255; }, -3, 3},
                 {"white between dark wedges",
                  [](double x, double y) { return 20 * x > y && 20 * (Width - x) > Length - y ? 255 : 0; }, 3, 3}};
    for (const auto& [name, level, wider, longer] : cases) {
        SCOPED_TRACE(name);
        CrookedPaper sheet = PaperWith(4);
        sheet.ground = 0;
        sheet.print = [level](double x, double y) {
            return platform::Rgb{.green = std::uint8_t(level(x / Pixel, y / Pixel))};
        };
        Bitmap picture = DrawPaper(sheet, Dpi);
        Dither(picture);
        const platform::PageArea measured{-2, -2, picture.width + 4, picture.height + 4, true}; // a little too large
        const auto paper = FindInBlackAndWhite(picture, measured);
        ASSERT_TRUE(paper);
        EXPECT_NEAR(paper->width, Width + wider, 3);
        EXPECT_NEAR(paper->height, Length + longer, 3);
    }
}

// The only smooth edge on it is that of its round picture.
TEST(PaperEdges, InBlackAndWhiteAnUprightCoverIsNotTurnedByItsPicture) {
    Bitmap cover = Painted([](int x, int y) { return std::hypot(x - 200, y - 424) < 67 ? 220 : 80 * y / Length; });
    Dither(cover);
    const auto paper = FindInBlackAndWhite(cover, {0, 0, Width, Length, true});
    EXPECT_EQ(paper ? paper->angle : 0, 0);
}

TEST(PaperEdges, TonesInBlackAndWhiteArePaperAndStayEven) {
    for (const int tone : {255, 200, 100, 50})
        for (const double degrees : {0.0, 4.0}) {
            SCOPED_TRACE(std::to_string(tone) + " at " + std::to_string(degrees));
            CrookedPaper sheet = PaperWith(degrees);
            sheet.print = [tone](double, double) { return platform::Rgb{.green = std::uint8_t(tone)}; };
            Bitmap picture = DrawPaper(sheet, Dpi);
            Repaint(picture, [](int, int, int level) { return std::max(level, 20); }); // the ground has a tone too
            Dither(picture);
            const int lineBytes = (picture.width + 7) / 8;
            std::vector<std::uint8_t> bits = BitsOf(picture, lineBytes), upright(bits.size());
            const platform::Raster source{bits.data(), lineBytes, picture.width, picture.height, 1};
            const platform::Raster target{upright.data(), lineBytes, picture.width, picture.height, 1};
            const auto paper = FindPaper(source);
            ASSERT_TRUE(paper);
            EXPECT_NEAR(paper->angle * 180 / std::numbers::pi, degrees, 0.1);
            EXPECT_NEAR(paper->width, Width - StairsOf(degrees), 6);
            EXPECT_NEAR(paper->height, Length - StairsOf(degrees), 6);

            CopyPaperUpright(target, source, *paper);
            constexpr int Patch = 20;
            int lightest = 0, darkest = 255;
            for (int top = Patch; top + 2 * Patch < paper->height; top += Patch)
                for (int left = Patch; left + 2 * Patch < paper->width; left += Patch) {
                    int sum = 0;
                    for (int at = 0; at < Patch * Patch; ++at)
                        sum += target.Lightness(left + at % Patch, top + at / Patch);
                    lightest = std::max(lightest, sum / (Patch * Patch));
                    darkest = std::min(darkest, sum / (Patch * Patch));
                }
            EXPECT_NEAR(lightest, tone, 25);
            EXPECT_NEAR(darkest, tone, 25);
        }
}

// With ground on both sides it would be a torn edge.
TEST(PaperEdges, InBlackAndWhiteADarkPictureAtTheHeadIsKept) {
    for (const int ground : {0, 5}) {                       // bytes
        std::vector<std::uint8_t> bits(Width / 8 * Length); // 0 is black
        for (int byte = ground; byte < Width / 8 - ground; ++byte)
            for (int y = 60 + byte * byte % 37; y < Length; ++y) bits[y * Width / 8 + byte] = 0xFF;
        const auto box = FindPaperBox(platform::Raster{bits.data(), Width / 8, Width, Length, 1});
        ASSERT_TRUE(box);
        const int top = ground ? 61 : 0;
        EXPECT_EQ(std::pair(box->y, box->height), std::pair(top, Length - top));
    }
}

// They are as wide as a sheet would be, but most of what is between them stays dark.
TEST(PaperEdges, InBlackAndWhiteAFewLightLinesAreNoPaperOnTheirDarkCard) {
    std::vector<std::uint8_t> bits(Width / 8 * Length); // 0 is black
    for (const int top : {100, 180, 260})
        for (int y = top; y < top + 12; ++y) std::fill_n(&bits[y * Width / 8 + 10], 25, 0xB6);
    const platform::Raster card{bits.data(), Width / 8, Width, Length, 1};
    EXPECT_FALSE(FindPaper(card, platform::PageArea{0, 0, Width, Length, true}));
}

// Nothing light is on that ground. With print on it, it is a dark part of the sheet.
TEST(PaperEdges, InBlackAndWhiteGroundMayBeWiderOnOneSide) {
    for (const bool hasPrint : {false, true}) {
        Bitmap picture = Painted([hasPrint](int x, int y) {
            const bool isPrint = hasPrint && x >= 370 && x < 390 && y >= 100 && y < 140 && y % 20 < 10;
            return isPrint || (x >= 8 && x < 352 && y >= 6 && y < 440) ? 255 : 0;
        });
        const auto paper = FindInBlackAndWhite(picture, {0, 0, Width, Length, true});
        ASSERT_EQ(paper.has_value(), !hasPrint);
        if (hasPrint) continue;
        EXPECT_EQ(std::tuple(paper->x, paper->y, paper->width, paper->height), std::tuple(8, 6, 344, 434));
    }
}

// It is no light field on a dark sheet as large as the page.
TEST(PaperEdges, InBlackAndWhiteASmallSheetKeepsItsDarkHead) {
    Bitmap page = Painted([](int x, int y) {
        const bool isTitle = y >= 20 && y < 40 && x % 20 < 5;
        return x >= 100 && x < 300 && (isTitle || (y >= 60 && y < 300)) ? 255 : 0;
    });
    const auto paper = FindInBlackAndWhite(page, {0, 0, Width, Length});
    ASSERT_TRUE(paper);
    EXPECT_EQ(std::pair(paper->y, paper->height), std::pair(0.0, 300));
}

TEST(PaperEdges, AWholeSheetBelowItsPagesTopLosesNothing) {
    constexpr int Beside = 20, Above = 30;
    Bitmap picture{Width + 2 * Beside, Length + 2 * Above, 1};
    picture.pixels.resize(size_t(picture.width) * picture.height);
    Repaint(picture, [](int x, int y, int) {
        return x >= Beside && x < Beside + Width && y >= Above && y < Above + Length ? 255 : 10;
    });
    const auto paper = FindPaper(RasterOf(picture), platform::PageArea{Beside, 0, Width, Length});
    ASSERT_TRUE(paper);
    EXPECT_NEAR(paper->y, Above, 1);
    EXPECT_NEAR(paper->height, Length, 1);
}

// The lines of its picture slant, or the whole picture, but not the title.
TEST(PaperEdges, AnUprightDarkSheetIsNotTurnedByItsPicture) {
    const struct {
        const char* name;
        bool (*isLight)(int x, int y);
    } cases[] = {{"slanting lines",
                  [](int x, int y) {
                      if (x < 40 || x >= 360) return false;
                      return y < 250 ? y >= 60 && y < 200 && y % 30 < 12 && x % 16 < 9
                                     : y < 450 && (y + x / 20) % 30 < 12;
                  }},
                 {"ring", [](int x, int y) { return std::abs(std::hypot(x - 200, y - 150) - 60) < 5; }},
                 {"crooked picture", [](int x, int y) {
                      constexpr double Slope = 0.035;
                      const bool isLetter = y >= 360 && y % 20 < 11 && x >= 130 && x < 270 && x % 7 < 4;
                      const double right = x - 200 + Slope * (y - 240), down = y - 240 - Slope * (x - 200);
                      return isLetter || (std::abs(right) < 110 && std::abs(down) < 90);
                  }}};
    for (const auto& [name, isLight] : cases) {
        Bitmap sheet = Painted([isLight](int x, int y) { return isLight(x, y) ? 255 : 0; });
        EXPECT_FALSE(FindInBlackAndWhite(sheet, {0, 0, Width, Length})) << name;
    }
}

// The sheet itself does not show. What is light on it tells how crooked it lies, and its box or page how large it is.
TEST(PaperEdges, InBlackAndWhiteADarkSheetComesStraightAndWhole) {
    const auto isPrint = [](double x, double y) {
        return x > 40 && x < 340 && y > 60 && y < 300 && int(x) % 16 < 9 && int(y) % 30 < 12;
    };
    const struct {
        const char* name;
        bool (*isLight)(double x, double y);
        int beside = 0; // the sheet, on each side of its page
    } cases[] = {{"label", [](double x, double y) { return x > 100 && x < 300 && y > 60 && y < 160; }},
                 {"print", isPrint},
                 {"print on a narrow sheet", isPrint, 200}};
    for (const auto& [name, isLight, beside] : cases)
        for (const double degrees : {-1.5, 3.0})
            for (const bool isBox : {true, false}) {
                SCOPED_TRACE(name + (" at " + std::to_string(degrees)) + (isBox ? " in its box" : " on its page"));
                CrookedPaper sheet = PaperWith(degrees);
                sheet.ground = 0;
                sheet.print = [isLight](double x, double y) {
                    return isLight(x / Pixel, y / Pixel) ? CrookedPaper::White : CrookedPaper::Black;
                };
                const Bitmap picture = DrawPaper(sheet, Dpi);
                const int left = (picture.width - Width) / 2;
                const platform::PageArea box{0, 0, picture.width, picture.height, true};
                const platform::PageArea page{left - beside, 0, Width + 2 * beside, Length};
                const auto paper = FindInBlackAndWhite(picture, isBox ? box : page);
                ASSERT_TRUE(paper);
                EXPECT_NEAR(paper->angle * 180 / std::numbers::pi, degrees, 0.2);
                EXPECT_NEAR(paper->width, isBox ? Width : page.width, 3);
                EXPECT_NEAR(paper->height, Length, 3);
                const double right = picture.width / 2.0 - paper->x, down = picture.height / 2.0 - paper->y;
                EXPECT_NEAR(down * std::cos(paper->angle) - right * std::sin(paper->angle), Length / 2.0, 6);
            }
}

// The ground goes on to the foot of the page.
TEST(PaperEdges, ASmallDarkSheetBeginsAtThePagesTopAndEndsBehindItsLastPrint) {
    const auto endsInPrint = [](int x, int y) {
        const bool isLine = y >= 160 && y < 170 && x % 16 < 9, isLetter = y >= 178 && y < 192 && x >= 150 && x < 165;
        return x >= 100 && x < 300 && y >= 0 && (y < 150 || isLine || isLetter);
    };
    const struct {
        const char* name;
        std::function<bool(int x, int y)> isLight;
        int end;
    } cases[] = {{"foot", endsInPrint, 200},
                 {"head", [&](int x, int y) { return endsInPrint(x, 300 - y); }, 300},
                 {"all but a label", [](int x, int y) { return x >= 170 && x < 230 && y >= 60 && y < 90; }, 150}};
    for (const auto& [name, isLight, end] : cases) {
        SCOPED_TRACE(name);
        Bitmap page = Painted([&](int x, int y) { return isLight(x, y) ? 255 : 0; });
        const auto sheet = platform::FindSheet(RasterOf(page));
        ASSERT_TRUE(sheet);
        EXPECT_EQ(sheet->y, 0);
        EXPECT_NEAR(sheet->height, end, 8);
    }
}

TEST(PaperEdges, ASmallSheetWithADarkHeadBeginsAboveItsFirstWord) {
    Bitmap page = Painted([](int x, int y) {
        const bool isWord = x >= 160 && x < 240 && y >= 20 && y < 40 && x % 16 < 9;
        return isWord || (x >= 100 && x < 300 && y >= 60 && y < 300) ? 255 : 0;
    });
    const std::optional<platform::PaperBox> paper = platform::FindSheet(RasterOf(page));
    ASSERT_TRUE(paper);
    EXPECT_EQ(std::pair(paper->y, paper->height), std::pair(0, 300));
}

TEST(PaperEdges, ATornSideEndsWithItsPaperWhereverTheSheetLies) {
    constexpr int Left = 40, Right = 200, Bottom = 300;
    Bitmap page = Painted([](int x, int y) { return x >= Left && x < Right - y * y % 31 && y < Bottom ? 255 : 0; });
    const std::optional<platform::PaperBox> paper = platform::FindSheet(RasterOf(page));
    ASSERT_TRUE(paper);
    EXPECT_NEAR(paper->x + paper->width, Right, 10);
}

TEST(PaperEdges, GreyPaperInThePagesCornerKeepsWhatIsBesideItsLabelWhenOneSideIsBlack) {
    constexpr int Right = 240, Bottom = 300, Spine = 14, Grey = 100;
    Bitmap page = Painted([](int x, int y) {
        if (x >= Right || y >= Bottom || (x < Spine && y < Bottom * 2 / 3)) return 0;
        return x > 140 && x < 220 && y > 50 && y < 100 ? 250 : Grey;
    });
    const std::optional<platform::PaperBox> paper = platform::FindSheet(RasterOf(page));
    ASSERT_TRUE(paper);
    EXPECT_LE(paper->x, Spine);
    EXPECT_EQ(paper->x + paper->width, Right);
}

// Light spots and stripes on black, straight and slanted, up to the image's borders. What is found is also turned, as
// the deskew does it.
TEST(PaperEdges, LieInTheImageWhateverItShows) {
    std::minstd_rand random;
    const auto below = [&](int end) { return int(random() % unsigned(end)); };
    for (int i = 0; i < 6000; ++i) {
        const int depth = std::array{1, 8, 24}[i % 3], width = 1 + below(40), height = 1 + below(40);
        const int lineBytes = (width * depth + 7) / 8;
        std::vector<std::uint8_t> pixels(size_t(lineBytes) * height), turned = pixels;
        for (int spots = 1 + below(3); spots > 0; --spots) {
            const int left = below(width), top = below(height), length = 1 + below(width), lean = below(5) - 2;
            for (int y = top, bottom = std::min(top + 1 + below(height), height); y < bottom; ++y) {
                const int first = std::clamp(left + lean * (y - top), 0, width) * depth;
                const int end = std::clamp(left + length + lean * (y - top), 0, width) * depth;
                for (int bit = first; bit < end; ++bit) pixels[size_t(y) * lineBytes + bit / 8] |= 0x80 >> bit % 8;
            }
        }
        const platform::Raster image{pixels.data(), lineBytes, width, height, depth};
        const platform::PageArea page{0, below(4), width, height, i % 2 == 0};
        if (const auto box = FindPaperBox(image, page)) {
            ASSERT_TRUE(box->width > 0 && box->height > 0 && std::abs(box->edges.slope) < 1) << i;
            ASSERT_TRUE(box->x >= 0 && box->x + box->width <= width) << i;
            ASSERT_TRUE(box->y >= 0 && box->y + box->height <= height) << i;
        }
        if (auto paper = FindPaper(image, page)) {
            ASSERT_TRUE(paper->width > 0 && paper->height > 0) << i;
            // Upright paper is copied as it lies, without a look at the borders.
            ASSERT_TRUE(paper->angle != 0 || (paper->x >= 0 && paper->x + paper->width <= width)) << i;
            ASSERT_TRUE(paper->angle != 0 || (paper->y >= 0 && paper->y + paper->height <= height)) << i;
            paper->width = std::min(paper->width, width);
            paper->height = std::min(paper->height, height);
            CopyPaperUpright({turned.data(), lineBytes, width, height, depth}, image, *paper);
        }
    }
}

TEST(PaperEdges, WhereNoGroundShowsDarkPrintIsNoEdge) {
    CrookedPaper paper = PaperWith(0, [](double x, double y) { return x > 50 && x < 300 && y < 20 + x / 10; });
    paper.ground = 0;
    Bitmap picture = DrawPaper(paper, Dpi);
    const auto found = FindPaper(RasterOf(picture));
    ASSERT_TRUE(found);
    EXPECT_EQ(std::tuple(found->angle, found->x, found->y, found->width, found->height),
              std::tuple(0.0, 0.0, 0.0, Width, Length));
}

TEST(PaperEdges, TheBoxHoldsTheCornersOfCrookedPaperButNoDirt) {
    Bitmap picture = DrawPaper(PaperWith(4), Dpi);
    SoilGround(picture);
    const auto box = FindPaperBox(RasterOf(picture));
    ASSERT_TRUE(box);
    const double ground = 10 / Pixel;
    EXPECT_NEAR(box->x, ground, 2);
    EXPECT_NEAR(box->y, ground, 2);
    EXPECT_NEAR(box->x + box->width, picture.width - ground, 2);
    EXPECT_NEAR(box->y + box->height, picture.height - ground, 2);
}

TEST(PaperTurn, CrookedPaperEndsWithLinesThatShowNoGround) {
    for (const double degrees : {0.1, 1.0, -2.5, 9.0}) {
        Bitmap source = DrawPaper(PaperWith(degrees), Dpi), target = source;
        const auto paper = FindPaper(RasterOf(source));
        ASSERT_TRUE(paper);
        CopyPaperUpright(RasterOf(target), RasterOf(source), *paper);
        int darkest = 255;
        for (int y = 0; y < paper->height; ++y) {
            const std::uint8_t* const line = &target.pixels[size_t(y) * target.width];
            darkest = std::min<int>(darkest, *std::min_element(line, line + paper->width));
        }
        EXPECT_GT(darkest, 190) << degrees;
    }
}

TEST(PaperTurn, ColouredPaperWhoseCornersTouchTheBordersGetsNoWhiteLine) {
    constexpr int Shade = 140, Across = 100, Down = 80;
    constexpr double Angle = 0.02;
    Bitmap source{int(std::ceil(Across * std::cos(Angle) + Down * std::sin(Angle))),
                  int(std::ceil(Down * std::cos(Angle) + Across * std::sin(Angle))), 1};
    source.pixels.assign(size_t(source.width) * source.height, Shade);
    Bitmap target = source;
    CopyPaperUpright(RasterOf(target), RasterOf(source), {Angle, Down * std::sin(Angle), 0, Across, Down});
    EXPECT_EQ(std::ranges::max(target.pixels), Shade);
}

TEST(PaperTurn, EachPixelIsTheMixOfItsFourNeighbours) {
    for (const int samples : {1, 3})
        for (const double angle : {0.004, -0.17, 0.6}) {
            Bitmap source{240, 200, samples, std::vector<std::uint8_t>(240 * 200 * samples)}, target = source;
            std::ranges::generate(source.pixels, std::minstd_rand());
            const platform::PaperPlace paper{angle, 40.3, 35.8, 150, 40};
            CopyPaperUpright(RasterOf(target), RasterOf(source), paper);
            double worst = 0;
            for (int y = 0; y < paper.height; ++y)
                for (int at = 0; at < paper.width * samples; ++at) {
                    const double right = at / samples + 0.5, down = y + 0.5;
                    const double u = paper.x + right * std::cos(angle) - down * std::sin(angle) - 0.5;
                    const double v = paper.y + right * std::sin(angle) + down * std::cos(angle) - 0.5;
                    const auto along = [&](int line) {
                        const std::uint8_t* const left =
                            &source.pixels[(line * source.width + int(u)) * samples + at % samples];
                        return std::lerp(left[0], left[samples], u - int(u));
                    };
                    const double mix = std::lerp(along(int(v)), along(int(v) + 1), v - int(v));
                    worst = std::max(worst, std::abs(mix - target.pixels[y * target.width * samples + at]));
                }
            EXPECT_LT(worst, 3) << samples << " samples at " << angle;
        }
}
} // namespace
