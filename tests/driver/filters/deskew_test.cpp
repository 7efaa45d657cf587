// Deskew and border removal, as a host gets them
#include "platform/makers/korip_area.h"
#include "platform/makers/pexlor.h"
#include "tests/driver/filters/crooked_paper.h"
#include "tests/driver/scanning_host.h"
#include <cmath>
#include <gmock/gmock.h>
#include <set>

namespace {
using platform::Bitmap;

constexpr int Dpi = 100;
constexpr int PageWidth = 582, PageLength = 826; // A5
const std::string Kinds[] = {"BitsPerSample=1", "BitsPerSample=8", "SamplesPerPixel=3"};

int Pixels(double millimetres) { return int(std::lround(millimetres * Dpi / MillimetresPerInch)); }

class PaperHost : public ScanningHost {
public:
    explicit PaperHost(const std::string& settings) { Choose(settings + ", XResolution=100, PageSize=A5"); }
    Bitmap Scan(const platform::Sheet& sheet) {
        scanner.AddSheet(sheet);
        EXPECT_EQ(ScanPage(), 0);
        return PictureOf(page);
    }
    Bitmap Scan(const CrookedPaper& paper) { return Scan(CrookedSheet(paper, Dpi)); }
};

int CountDark(const Bitmap& page, const ImageArea& area) {
    int dark = 0;
    for (int y = area.y; y < area.y + area.height; ++y)
        for (int x = area.x; x < area.x + area.width; ++x) dark += IsDark(page, x, y);
    return dark;
}

// The mark of the standard print stands where it was printed, to a pixel, and the paper's margins are white. The pixels
// along a crooked edge show ground, so they are no part of the page.
void ExpectPaperAtTopLeft(const Bitmap& page, const CrookedPaper& paper) {
    const int stairs = paper.degrees == 0 ? 0 : 1;
    const int start = Pixels(paper.MarkStart) - stairs, side = Pixels(paper.MarkEnd - paper.MarkStart);
    EXPECT_EQ(CountDark(page, {start + 1, start + 1, side - 2, side - 2}), (side - 2) * (side - 2));
    EXPECT_EQ(CountDark(page, {1, 1, Pixels(paper.width) - 3 - 2 * stairs, start - 2}), 0);
    EXPECT_EQ(CountDark(page, {1, 1, start - 2, Pixels(paper.RuleTop) - 3 - stairs}), 0);
    EXPECT_EQ(CountDark(page, {1, 1, Pixels(9), Pixels(paper.length) - 3 - 2 * stairs}), 0);
}

TEST(Deskew, GivesAStraightPageOfTheSizeThatWasSet) {
    for (const std::string& kind : Kinds) {
        PaperHost host(kind + ", Deskew=1");
        for (const double degrees : {-10.0, -0.5, 3.0}) {
            SCOPED_TRACE(kind + ", " + std::to_string(degrees));
            const CrookedPaper paper{.degrees = degrees};
            const Bitmap page = host.Scan(paper);
            ASSERT_EQ(std::pair(page.width, page.height), std::pair(PageWidth, PageLength));
            EXPECT_NEAR(MeasureAngle(page, Dpi), 0, 0.1);
            ExpectPaperAtTopLeft(page, paper);
            const int right = Pixels(paper.width) + 1;
            EXPECT_EQ(CountDark(page, {right, 0, PageWidth - right, PageLength}), (PageWidth - right) * PageLength);
        }
    }
}

TEST(Deskew, MovesStraightPaperWithoutTouchingAPixel) {
    const CrookedPaper paper;
    const Bitmap sheet = DrawPaper(paper, Dpi, 3);
    const Bitmap page = PaperHost("SamplesPerPixel=3, Deskew=1").Scan(paper);
    for (int y = 0; y < sheet.height; ++y)
        ASSERT_EQ(std::memcmp(&page.pixels[3 * y * page.width], &sheet.pixels[3 * y * sheet.width], 3 * sheet.width), 0)
            << y;
}

// The window is only 10 mm larger than the page.
TEST(Deskew, CornersThatTheScannerDidNotSeeComeWhite) {
    const CrookedPaper paper{.width = 148, .length = 210, .degrees = 10};
    const Bitmap page = PaperHost("BitsPerSample=8, Deskew=1").Scan(paper);
    EXPECT_NEAR(MeasureAngle(page, Dpi, paper), 0, 0.1);
    ExpectPaperAtTopLeft(page, paper);
    EXPECT_EQ(CountDark(page, {1, Pixels(50), PageWidth - 3, PageLength - Pixels(50) - 2}), 0);
    EXPECT_EQ(CountDark(page, {Pixels(140), 1, Pixels(7), Pixels(50)}), 0);
}

// Sheets are seldom quite as large as their size.
TEST(Deskew, APageThatItsPaperNearlyFillsHasNoBlackLine) {
    for (const std::string& kind : Kinds)
        for (const double degrees : {-6.0, 0.0, 0.7, 3.0}) {
            const CrookedPaper paper{.width = 147.5, .length = 209.4, .degrees = degrees};
            const Bitmap page = PaperHost(kind + ", Deskew=1").Scan(paper);
            EXPECT_EQ(CountDark(page, {0, Pixels(50), PageWidth, PageLength - Pixels(50)}), 0) << kind << degrees;
            EXPECT_EQ(CountDark(page, {Pixels(140), 0, PageWidth - Pixels(140), Pixels(50)}), 0) << kind << degrees;
        }
}

// What is black beside them is no part of a sheet as large as the page.
TEST(Deskew, SheetsThatAreSmallerOnlyOneWayLieInThePagesCorner) {
    for (const std::string& kind : Kinds)
        for (const auto& [width, length] : {std::pair(70, 210), std::pair(143, 70)})
            for (const double degrees : {0.0, 1.5, -2.5}) {
                SCOPED_TRACE(kind + ", " + std::to_string(width) + " at " + std::to_string(degrees));
                const CrookedPaper paper{.width = 1.0 * width, .length = 1.0 * length, .degrees = degrees};
                ExpectPaperAtTopLeft(PaperHost(kind + ", Deskew=1").Scan(paper), paper);
            }
}

// Nothing but the place where the scanner begins tells a black head from the ground.
TEST(DeskewAndBorderRemoval, ABlackHeadOfTheSheetStays) {
    constexpr int Head = 30, Inward = 2;
    for (const std::string& kind : Kinds)
        for (const double degrees : {0.0, 2.0, -3.0})
            for (const char* const work : {", Deskew=1", ", CropDetect=2", ", Deskew=1, CropDetect=2"}) {
                SCOPED_TRACE(kind + work + " at " + std::to_string(degrees));
                const CrookedPaper paper{
                    .width = 148, .length = 210, .degrees = degrees, .print = [](double, double y) {
                        return y < Head ? CrookedPaper::Black : CrookedPaper::White;
                    }};
                const Bitmap page = PaperHost(kind + work).Scan(paper);
                const bool isWhitened = std::string(work).ends_with("CropDetect=2");
                EXPECT_NEAR(CountDark(page, {PageWidth / 2, 0, 1, PageLength / 2}),
                            Pixels(isWhitened ? Head - Inward : Head), 3);
            }
}

// In black and white any dark colour is as black as the ground. In grey and colour hardly one is, but a picture may
// have ground of its own.
TEST(Deskew, WithAutomaticSizeTheDarkEndOfACardStaysInBlackAndWhite) {
    constexpr double Width = 85, Length = 55, End = 28;
    constexpr platform::Rgb Blue{25, 35, 90};
    const struct {
        const char *kind, *work;
        platform::Rgb end;
        double width; // of the straight card
    } cases[] = {{"BitsPerSample=1", "", Blue, Width},
                 {"BitsPerSample=1", ", Deskew=1", Blue, Width},
                 {"BitsPerSample=8", ", Deskew=1", CrookedPaper::Black, Width - End}};
    for (const auto& [kind, work, end, width] : cases)
        for (const double degrees : {0.0, 3.0}) {
            SCOPED_TRACE(std::string(kind) + work + " at " + std::to_string(degrees));
            const CrookedPaper card{
                .width = Width, .length = Length, .degrees = degrees, .print = [end = end](double x, double) {
                    return x < End ? end : CrookedPaper::White;
                }};
            const Bitmap page =
                PaperHost(std::string(kind) + ", TagAutoSize=1, TagAutoSizeMedthod=1" + work).Scan(card);
            EXPECT_NEAR(page.width, Pixels(*work ? width : card.PictureWidth()), 3);
            EXPECT_NEAR(page.height, Pixels(*work ? Length : card.PictureLength()), 3);
        }
}

// In the outer corners of the bands stand white squares, so that no shift goes unseen.
TEST(Deskew, InBlackAndWhiteASheetWithDarkBandsComesWhole) {
    constexpr double Band = 30;
    const struct {
        const char* name;
        bool left, right, top, bottom;
        const char* size; // what else than its page may show how large the sheet is
    } cases[] = {{"head", false, false, true, false, "TagAutoSize=1, TagAutoSizeMedthod=1, "},
                 {"side", true, false, false, false, "TagAutoSize=1, TagAutoSizeMedthod=1, "},
                 {"head and foot", false, false, true, true, "TagAutoSize=1, TagAutoSizeMedthod=1, "},
                 {"both sides", true, true, false, false, "TagAutoSize=1, TagAutoSizeMedthod=1, "},
                 {"head and side", true, false, true, false, ""}};
    for (const auto& [name, left, right, top, bottom, automaticSize] : cases)
        for (const double degrees : {0.0, 2.0, -3.0})
            for (const std::string& size : std::set<std::string>{"", automaticSize}) {
                SCOPED_TRACE(size + name + " at " + std::to_string(degrees));
                CrookedPaper sheet{.width = 148, .length = 210, .degrees = degrees};
                sheet.print = [&](double x, double y) {
                    const double fromRight = sheet.width - x, fromFoot = sheet.length - y;
                    const bool isBand = (left && x < Band) || (right && fromRight < Band) || (top && y < Band) ||
                                        (bottom && fromFoot < Band);
                    const double across = std::min(x, fromRight), down = std::min(y, fromFoot);
                    const bool isSquare = across >= 10 && across < 15 && down >= 10 && down < 15;
                    return isBand != isSquare ? platform::Rgb{25, 35, 90} : CrookedPaper::White;
                };
                const Bitmap page = PaperHost(size + "Deskew=1").Scan(sheet);
                EXPECT_NEAR(page.width, PageWidth, 3);
                EXPECT_NEAR(page.height, PageLength, 3);
                sheet.degrees = 0;
                const Bitmap expected = DrawPaper(sheet, Dpi);
                int different = 0;
                for (int y = 0; y < std::min(page.height, expected.height); ++y)
                    for (int x = 0; x < std::min(page.width, expected.width); ++x)
                        different += IsDark(page, x, y) != IsDark(expected, x, y);
                EXPECT_LT(different, 3 * (PageWidth + PageLength)); // a shift by two pixels
            }
}

TEST(Deskew, AFailureGivesThePageAsItIs) {
    for (const std::string& kind : Kinds) {
        SCOPED_TRACE(kind);
        const CrookedPaper crooked{.degrees = 3}, black{.print = [](double, double) { return CrookedPaper::Black; }};
        const Bitmap asItLies = PaperHost(kind).Scan(crooked);
        PaperHost host(kind + ", Deskew=1");
        const Bitmap noPaper = host.Scan(black);
        EXPECT_EQ(CountDark(noPaper, {0, 0, PageWidth, PageLength}), PageWidth * PageLength);
        EXPECT_THAT(platform::Boxes(), testing::IsEmpty());

        host.Inside().m_lpregGeneral->SetDword(1, "DebugDeskewError");
        host.Inside().m_lpregGeneral->SetDword(1, "DeskewFailMessage");
        const Bitmap page = host.Scan(crooked);
        ASSERT_EQ(std::pair(page.width, page.height), std::pair(PageWidth, PageLength));
        int different = 0; // the wider window may begin a fraction of a pixel elsewhere
        for (int y = 0; y < PageLength; ++y)
            for (int x = 0; x < PageWidth; ++x) different += IsDark(page, x, y) != IsDark(asItLies, x, y);
        EXPECT_LT(different, 2 * (PageWidth + PageLength));
        EXPECT_THAT(platform::Boxes(), testing::ElementsAre(testing::Field(&platform::Box::text, "Deskew fail")));
    }
}

TEST(BorderRemoval, LeavesWhiteOutsideThePaperAndTwoMillimetresIntoIt) {
    const auto cross = [](double x, double y) { // from edge to edge
        return (x >= 20 && x < 25) || (y >= 30 && y < 35) ? CrookedPaper::Black : CrookedPaper::White;
    };
    const CrookedPaper paper{.print = cross};
    for (const std::string& kind : Kinds) {
        SCOPED_TRACE(kind);
        const Bitmap whole = PaperHost(kind).Scan(paper), page = PaperHost(kind + ", CropDetect=2").Scan(paper);
        ASSERT_EQ(page.pixels.size(), whole.pixels.size());
        int left = 0, top = 0; // of the paper
        while (IsDark(whole, PageWidth / 2 + Pixels(20), top)) ++top;
        while (IsDark(whole, left, top)) ++left;
        constexpr int Inward = 7;
        const ImageArea kept{left + Inward, top + Inward, Pixels(90) - 2 * Inward, Pixels(120) - 2 * Inward};
        EXPECT_GT(CountDark(whole, kept), 0);
        EXPECT_EQ(CountDark(page, kept), CountDark(whole, kept));
        EXPECT_EQ(CountDark(page, {0, 0, PageWidth, PageLength}), CountDark(whole, kept));
    }
}

// A frame 4 mm inside the paper is all its print. The larger sheet reaches beyond the page.
TEST(BorderRemoval, FollowsTheEdgesOfCrookedPaperAndKeepsItsPrint) {
    for (const std::string& kind : Kinds)
        for (CrookedPaper paper : {CrookedPaper{.degrees = -10}, CrookedPaper{.degrees = 2},
                                   CrookedPaper{.width = 146, .length = 260, .degrees = 6}}) {
            SCOPED_TRACE(kind + ", " + std::to_string(paper.degrees));
            paper.print = [](double, double) { return CrookedPaper::White; };
            const Bitmap blank = PaperHost(kind).Scan(paper);
            paper.print = [&](double x, double y) {
                const double inside = std::min({x, y, paper.width - x, paper.length - y});
                return inside >= 4 && inside < 5 ? CrookedPaper::Black : CrookedPaper::White;
            };
            const Bitmap whole = PaperHost(kind).Scan(paper), page = PaperHost(kind + ", CropDetect=2").Scan(paper);
            int wrong = 0;
            for (int y = Pixels(2); y < PageLength - Pixels(2); ++y)
                for (int x = Pixels(2); x < PageWidth - Pixels(2); ++x)
                    wrong += IsDark(page, x, y) != (IsDark(whole, x, y) && !IsDark(blank, x, y));
            EXPECT_EQ(wrong, 0);
        }
}

// Sheets are seldom quite as wide as their page.
TEST(BorderRemoval, KeepsABlackHeadButNotTheGroundBesideIt) {
    constexpr double Width = 143, Head = 30, Inward = 2;
    const CrookedPaper paper{.width = Width, .length = 210, .print = [](double, double y) {
                                 return y < Head ? CrookedPaper::Black : CrookedPaper::White;
                             }};
    for (const std::string& kind : Kinds) {
        const Bitmap page = PaperHost(kind + ", CropDetect=2").Scan(paper);
        const int head = Pixels(Width - 2 * Inward) * Pixels(Head - Inward);
        EXPECT_NEAR(CountDark(page, {0, 0, PageWidth, PageLength}), head, head / 50) << kind;
    }
}

TEST(BorderRemoval, AMarginAroundThePageIsNoHeadOfItsSheet) {
    CrookedPaper paper{.width = 148, .length = 207, .degrees = 1};
    paper.print = [](double, double) { return CrookedPaper::White; };
    for (const std::string& kind : Kinds) {
        const Bitmap page = PaperHost(kind + ", CropDetect=2, Marginmm=0.12").Scan(paper);
        EXPECT_EQ(CountDark(page, {0, 0, page.width, page.height}), 0) << kind;
    }
}

// In black and white only the letters show on it, and no edge tells where it ends.
TEST(BorderRemoval, ASmallDarkSheetStaysWithoutTheGroundAroundIt) {
    constexpr double Inward = 2;
    const struct {
        const char* name;
        double width, length, darkWidth;
    } cases[] = {{"card", 85, 55, 85}, {"card with a dark side", 85, 55, 30}, {"A6", 105, 148, 105}};
    for (const auto& [name, width, length, darkWidth] : cases)
        for (const double degrees : {0.0, 2.0, -3.0}) {
            SCOPED_TRACE(name + (" at " + std::to_string(degrees)));
            CrookedPaper card{.width = width, .length = length, .degrees = degrees};
            card.print = [length = length, darkWidth = darkWidth](double x, double y) {
                const bool isLetter = x >= 5 && x < darkWidth - 5 && std::fmod(x, 3) < 1.5 && y >= 5 &&
                                      y < length - 5 && std::fmod(y, 6) < 3;
                return x < darkWidth && !isLetter ? platform::Rgb{25, 35, 90} : CrookedPaper::White;
            };
            const Bitmap page = PaperHost("BitsPerSample=1, CropDetect=2").Scan(card);
            card.degrees = 0;
            const Bitmap expected = DrawPaper(card, Dpi);
            const int edge = Pixels(Inward);
            const int dark = CountDark(expected, {edge, edge, expected.width - 2 * edge, expected.height - 2 * edge});
            const double found = CountDark(page, {0, 0, PageWidth, PageLength});
            EXPECT_TRUE(found > 0.75 * dark && found < 1.5 * dark) << found << " instead of " << dark;
        }
}

// In black and white it is as black as the ground, but what is light on it tells that it is none.
TEST(BorderRemoval, ALightSignOnADarkSideStays) {
    constexpr double Width = 148, Radius = 8, Beside = 20, Below = 45; // of the round sign and its middle
    for (const bool isRight : {false, true}) {
        const auto inward = [=](double x) { return isRight ? Width - x : x; };
        const CrookedPaper flyer{.width = Width, .length = 99, .print = [=](double x, double y) {
                                     const bool isSign = std::hypot(inward(x) - Beside, y - Below) < Radius;
                                     return inward(x) < 60 && !isSign ? CrookedPaper::Black : CrookedPaper::White;
                                 }};
        const Bitmap page = PaperHost("BitsPerSample=1, CropDetect=2").Scan(flyer);
        const int size = Pixels(2 * Radius);
        const int dark = CountDark(page, {Pixels(inward(Beside) - Radius), Pixels(Below - Radius), size, size});
        EXPECT_NEAR(dark, (1 - std::numbers::pi / 4) * size * size, 60) << (isRight ? "right" : "left");
    }
}

TEST(BorderRemoval, ATornOrDarkSideStaysWithoutTheGroundBesideIt) {
    constexpr double Tip = 3, Depth = 8; // of the teeth, on each side
    const auto isTorn = [](double fromSide, double y) {
        return fromSide < Tip + std::abs(std::fmod(y, 2 * Depth) - Depth);
    };
    const auto isBand = [](double fromSide, double y) { return fromSide < 12 && y > 45 && y < 138; };
    const struct {
        const char* name;
        double width, degrees, torn;
        std::function<bool(double fromSide, double y)> isDark;
    } cases[] = {{"torn", 105, 0, Tip, isTorn},
                 {"torn, as wide as the page", 148, 0, Tip, isTorn},
                 {"dark and crooked", 105, 1.5, 0, isBand}};
    for (const auto& [name, width, degrees, torn, isDark] : cases) {
        CrookedPaper sheet{.width = width, .length = 148, .degrees = degrees};
        sheet.print = [width = width, &isDark = isDark](double x, double y) {
            return isDark(std::min(x, width - x), y) ? CrookedPaper::Black : CrookedPaper::White;
        };
        const Bitmap whole = PaperHost("BitsPerSample=1").Scan(sheet);
        const Bitmap page = PaperHost("BitsPerSample=1, CropDetect=2").Scan(sheet);
        sheet.width -= 2 * torn;
        sheet.print = [](double, double) { return CrookedPaper::White; };
        const Bitmap blank = PaperHost("BitsPerSample=1").Scan(sheet);
        int ground = 0, print = 0, kept = 0;
        for (int y = 0; y < PageLength; ++y)
            for (int x = 0; x < PageWidth; ++x) {
                ground += IsDark(page, x, y) && IsDark(blank, x, y);
                print += IsDark(whole, x, y) && !IsDark(blank, x, y);
                kept += IsDark(page, x, y) && !IsDark(blank, x, y);
            }
        EXPECT_EQ(ground, 0) << name;
        EXPECT_GT(kept, 0.8 * print) << name;
    }
}

// In black and white that is as black as the sheet, and only its title shows.
TEST(BorderRemoval, DimPrintOnABlackSheetStays) {
    const CrookedPaper sheet{
        .width = 148, .length = 210, .print = [](double x, double y) {
            const bool isLetter = x >= 30 && x < 118 && std::fmod(x, 3) < 1.5;
            if (isLetter && y >= 15 && y < 25) return CrookedPaper::White;
            return isLetter && y >= 150 && y < 160 ? platform::Rgb{90, 90, 90} : CrookedPaper::Black;
        }};
    for (const std::string& kind : Kinds) {
        const Bitmap page = PaperHost(kind + ", CropDetect=2").Scan(sheet);
        EXPECT_EQ(CountDark(page, {Pixels(40), Pixels(150), 100, 30}), 100 * 30) << kind;
    }
}

TEST(BorderRemoval, WithDeskewLeavesNothingButThePrint) {
    for (const std::string& kind : Kinds) {
        const Bitmap page = PaperHost(kind + ", Deskew=1, CropDetect=2").Scan(CrookedPaper{.degrees = -7});
        const int print = CountDark(page, {Pixels(9), Pixels(19), Pixels(72), Pixels(24)});
        EXPECT_NEAR(print, Pixels(10) * Pixels(10) + Pixels(70) * Pixels(2), 150) << kind;
        EXPECT_EQ(CountDark(page, {0, 0, PageWidth, PageLength}), print) << kind;
    }
}

// It is taken for a dark sheet as large as its page, whose corners the scanner did not see.
TEST(DeskewAndBorderRemoval, InBlackAndWhiteASmallSheetWithABlackHeadComesStraight) {
    constexpr double Rule = 2;
    const CrookedPaper sheet{.degrees = 8, .print = [](double x, double y) {
                                 const bool isRule = y >= 60 && y < 60 + Rule && x >= 10 && x < 80;
                                 return y < 20 || isRule ? CrookedPaper::Black : CrookedPaper::White;
                             }};
    const Bitmap page = PaperHost("BitsPerSample=1, Deskew=1, CropDetect=2").Scan(sheet);
    int lines = 0;
    for (int y = 0; y < PageLength; ++y) lines += CountDark(page, {0, y, PageWidth, 1}) > 0;
    EXPECT_NEAR(lines, Pixels(Rule), 2);
}

TEST(DeskewAndBorderRemoval, AMissingLibraryOrExportEndsThePageAndTheNextScanWorks) {
    const struct {
        const char *settings, *library, *missing, *box;
    } cases[] = {{"Deskew=1", pexlor::FileName, nullptr, "A required .DLL file, pexlor.dll, was not found."},
                 {"Deskew=1", pexlor::FileName, "pxl_getinfo", "Illegal library : pexlor.dll (pxl_getinfo)"},
                 {"CropDetect=2", korip::FileName, "DetectWaku", "Illegal library : KORIP.DLL (DetectWaku)"}};
    for (const auto& [settings, library, missing, box] : cases) {
        SCOPED_TRACE(box);
        PaperHost host(settings);
        missing ? platform::RemoveExport(library, missing) : platform::RemoveLibrary(library);
        host.scanner.AddSheet(CrookedSheet({.degrees = 2}));
        EXPECT_EQ(host.ScanPage(), PixError::NoMemory);
        EXPECT_THAT(platform::Boxes(),
                    testing::ElementsAre(testing::Field(&platform::Box::text, testing::StartsWith(box))));
        host.Choose("Deskew=0, CropDetect=0");
        EXPECT_NEAR(MeasureAngle(host.Scan(CrookedPaper{.width = 148, .length = 210}), Dpi), 0, 0.1);
    }
}

TEST(DeskewAndBorderRemoval, LibrariesThatAreNotToldOfThePageStillFindThePaper) {
    PaperHost host("Deskew=1, TagAutoSize=1, TagAutoSizeMedthod=1");
    platform::RemoveExport(pexlor::FileName, pexlor::pxl_setpage.name);
    platform::RemoveExport(korip::FileName, korip::DetectInBox.name);
    const Bitmap page = host.Scan(CrookedPaper{.degrees = 2});
    EXPECT_NEAR(page.width, Pixels(90), 3);
    EXPECT_NEAR(page.height, Pixels(120), 3);
}

// Neither has the exports that may be missing, and both write what they like where only they read.
void UseBareLibraries() {
    for (const char* const name : {pexlor::pxl_setpage.name, pexlor::pxl_getcorner.name})
        platform::RemoveExport(pexlor::FileName, name);
    for (const char* const name : {korip::DetectInBox.name, korip::GetPaperEdges.name})
        platform::RemoveExport(korip::FileName, name);
    void (*const getInfo)(pexlor::Info*) = [](pexlor::Info* info) { std::ranges::fill(info->ownWords, 0x7F7F7F7F); };
    korip::AreaDetector* const detect = [](const IMAGEINFO* image, korip::WidthRecord* record) {
        static korip::Area area; // the box around the paper, which is 0
        int left = image->lWidth, right = 0, top = image->lHeight, bottom = 0;
        for (int y = 0; y < image->lHeight; ++y)
            for (int x = 0; x < image->lWidth; ++x) {
                const std::uint8_t* const line = image->lpBuffer + y * image->lSync;
                const bool isPaper = image->lBps == 1 ? !(line[x / 8] >> (7 - x % 8) & 1) : line[x * image->lSpp] > 64;
                if (!isPaper) continue;
                left = std::min(left, x), right = std::max(right, x + 1);
                top = std::min(top, y), bottom = y + 1;
            }
        area = {left, top, right - left, bottom - top};
        std::ranges::fill(record->ownWords, 0x7F7F7F7F);
        return static_cast<const korip::Area*>(&area);
    };
    platform::ReplaceExport(pexlor::FileName, pexlor::pxl_getinfo.name, platform::Export(getInfo));
    for (const char* const name : {korip::DetectWidth.name, korip::DetectWaku.name})
        platform::ReplaceExport(korip::FileName, name, platform::Export(detect));
}

TEST(DeskewAndBorderRemoval, LettersComeTheSameFromLibrariesWithoutTheExtraExports) {
    for (const std::string& kind : Kinds)
        for (const char* const work : {"", ", Deskew=1", ", CropDetect=2", ", Deskew=1, CropDetect=2",
                                       ", TagAutoSize=1, TagAutoSizeMedthod=1"}) {
            SCOPED_TRACE(kind + work);
            const auto scan = [&](bool isBare) {
                PaperHost host(kind + work);
                if (isBare) UseBareLibraries();
                return host.Scan(CrookedPaper{.width = 148, .length = 210});
            };
            const Bitmap bare = scan(true), page = scan(false);
            EXPECT_EQ(std::pair(bare.width, bare.height), std::pair(page.width, page.height));
            EXPECT_TRUE(bare.pixels == page.pixels);
        }
}

// The simulated scanner sends lines for the whole window, whatever lies in it.
TEST(DeskewAndBorderRemoval, PagesWithNextToNoPaperComeInTheirSize) {
    for (const std::string& kind : Kinds) {
        PaperHost host(kind + ", Deskew=1, CropDetect=2");
        for (const double length : {0.25, 2.2}) { // one line; just enough to be found, and less than the border
            const Bitmap page = host.Scan(CrookedPaper{.length = length});
            EXPECT_EQ(std::pair(page.width, page.height), std::pair(PageWidth, PageLength)) << kind << length;
        }
    }
}
} // namespace
