// Sheets with a patch code part a stack into jobs
#include "tests/driver/detection/reading_host.h"
#include "tests/driver/filters/jpeg_streams.h"

using namespace testing;

namespace {
const DrawnSide& Printed() {
    static const DrawnSide printed = DrawnSide().Text(10, 70);
    return printed;
}
platform::Sheet Plain() { return SheetOf("plain", Printed(), Printed()); }
platform::Sheet Separator(const char* bars) { return SheetOf(bars, DrawnSide().Patch(bars), Printed()); }

bool HasPatch(const platform::Bitmap& page) {
    int dark = 0;
    for (int x = 30; x < 70; x += 4) dark += IsDarkAt(page, x, 13.7);
    return dark == 10;
}

// A letter for each image: P with a patch, else f or b for its side; | where the host learns of a new job
std::string Jobs(ReadingHost& host) {
    std::string jobs;
    for (const host::Page& page : host.ReadAll()) {
        const bool isSheet = page.isImage && page.length > 1; // a TWAIN host gets one line for a separator
        if (isSheet) jobs += HasPatch(PictureOf(page)) ? 'P' : page.back ? 'b' : 'f';
        if (page.separates) jobs += '|';
    }
    return jobs;
}
} // namespace

using SeparatorSheets = InEveryForm;
INSTANTIATE_TEST_SUITE_P(, SeparatorSheets, InEveryForm::Forms());

TEST_P(SeparatorSheets, ThreeBeginTheNextJobAndThreeAreDropped) {
    ReadingHost host(With("PatchcodeEnable=1"));
    for (const char* bars : {"WWnn", "WnnW", "WnWn", "nWWn", "nWnW", "nnWW"})
        host.scanner.AddSheets({Separator(bars), Plain()});
    EXPECT_EQ(Jobs(host), "|Pf|Pf|Pf|f|f|f");
}

// The page then begins close before the bars.
TEST_P(SeparatorSheets, AreFoundOnPagesThatLeaveOutTheSheetsBorder) {
    ReadingHost host(With("PatchcodeEnable=1"));
    host.Set("Marginmm", -10);
    host.scanner.AddSheets({Plain(), Separator("nWnW"), Plain()});
    EXPECT_EQ(Jobs(host), "f|f");
}

TEST_P(SeparatorSheets, WithBothSides) {
    ReadingHost host(With("ScanType=Duplex, PatchcodeEnable=1"));
    host.scanner.AddSheets({Plain(), Separator("WnnW"), Separator("nWnW"), Plain(), Separator("nnWW")});
    EXPECT_EQ(Jobs(host), "fb|Pb|fb|");
}

TEST_P(SeparatorSheets, ThatAreScannedEndTheirJob) {
    ReadingHost host(With("PatchcodeEnable=1, DetectJobSep=Scan"));
    host.scanner.AddSheets({Plain(), Separator("nWnW"), Plain(), Separator("WnnW"), Separator("nWWn")});
    EXPECT_EQ(Jobs(host), "fP|f|PP|");
}

TEST_P(SeparatorSheets, AmongBlankPages) {
    for (const auto& [mode, jobs] : {std::pair("Scan", "f|PbPb|fb"), {"Eject", "f|Pb|fb"}}) {
        ReadingHost host(With("ScanType=Feeder, TagBlankSkip=1, PatchcodeEnable=1, DetectJobSep=") + mode);
        host.scanner.AddSheets({SheetOf("front", Printed()), SheetOf("white", DrawnSide()), Separator("WnnW"),
                                Separator("nWnW"), Plain()});
        EXPECT_EQ(Jobs(host), jobs) << mode;
    }
}

TEST(SeparatorSheet, CountsOnlyAtTheNamedEdgeOfTheSheetAsItWasFed) {
    std::vector<platform::Sheet> sheets;
    for (const int degrees : {0, 90, 180, 270}) {
        DrawnSide side = degrees % 180 ? DrawnSide(148, 105) : DrawnSide();
        sheets.push_back(SheetOf("T", side.Patch("nWnW").Turn(degrees)));
    }
    for (const std::string settings : {"BitsPerSample=1", "DataOrientation=Landscape", "TagAutoSize=1"})
        for (size_t edge = 0; edge < sheets.size(); ++edge) {
            // From the far edge of so small a sheet, the bars would be in reach as well, as another patch.
            ReadingHost host(settings + ", PatchcodeEnable=1, DetectPatchType=16");
            host.Set("PatchOrientation", int(edge) + 1);
            host.scanner.AddSheets(sheets);
            std::string separators;
            for (const host::Page& page : host.ReadAll()) separators += page.separates ? '|' : '.';
            EXPECT_EQ(separators, std::string("....").replace(edge, 1, "|")) << settings;
        }
}

// Set straight, a small sheet lies in the top left corner of its page, whichever way that was turned.
TEST(SeparatorSheet, IsFoundOnAMuchLargerPage) {
    for (const std::string turn : {"Portrait", "Landscape", "180-Degrees", "270-Degrees"}) {
        ReadingHost host("PageSize=A4, Deskew=1, PatchcodeEnable=1, DataOrientation=" + turn);
        host.scanner.AddSheet(Separator("nWnW"));
        EXPECT_EQ(Jobs(host), "|") << turn;
    }
}

TEST(SeparatorSheet, IsStillScannedAtThePageLimitOfAScanAhead) {
    for (const auto& [sides, jobs] : {std::pair("Feeder", "f|Pf"), {"Duplex", "fb|Pbfb"}})
        for (const std::string limit : {"1", "2", "4"}) {
            ReadingHost host("PatchcodeEnable=1, ScanAhead=1, ScanAheadMaxPages=" + limit + ", ScanType=" + sides);
            host.scanner.AddSheets({Plain(), Separator("WnnW"), Plain()});
            EXPECT_EQ(Jobs(host), jobs) << limit;
        }
}

TEST(SeparatorSheet, CountsWithBothSidesAgainstThePageLimitOfATwainHost) {
    ReadingHost host("PatchcodeEnable=1, ScanAhead=1, ScanAheadMaxPages=2, ScanType=Duplex");
    host.BecomeTwainHost();
    host.scanner.AddSheets({Separator("nWnW"), Plain()});
    EXPECT_EQ(Jobs(host), "|fb");
}

// Between the two, the sheet waits in the scanner.
TEST(SeparatorSheet, FollowsItsSeparatorInSpiteOfTheStopKey) {
    ReadingHost host("PatchcodeEnable=1");
    platform::FreezeClock();
    host.scanner.AddSheets({Separator("WnnW"), Plain()});
    host.scanner.BeforeCommand([&, isPressed = std::make_shared<bool>()](const std::string& name) {
        if (name == "SCAN" && !std::exchange(*isPressed, true)) host.scanner.PressKeys({.stop = true});
        platform::Advance(1100); // the keys are read once a second
    });
    EXPECT_EQ(Jobs(host), "|P");
    platform::Advance(3000);
    EXPECT_EQ(Jobs(host), "f");
}

TEST(SeparatorSheet, MayWaitWhileItsHostChangesWhatBecomesOfTheNext) {
    for (const auto& [before, now] : {std::pair(2, 1), {2, 0}, {1, 0}, {1, 1}}) {
        SCOPED_TRACE(std::to_string(before) + " becomes " + std::to_string(now));
        ReadingHost host("PatchcodeEnable=1");
        host.Set("DetectJobSep", before);
        host.scanner.AddSheets({Separator("WnnW"), Plain()});
        ASSERT_EQ(host.ScanPage(), PixError::BatchSeparation);
        EXPECT_EQ(host.Get("DetectJobSep"), before);
        if (now != before) host.Set("DetectJobSep", now);
        EXPECT_EQ(Jobs(host), "Pf");
        EXPECT_EQ(host.Get("DetectJobSep"), now);
    }
}

TEST(SeparatorSheet, MayBeFollowedByAScanAhead) {
    ReadingHost host("PatchcodeEnable=1, DetectJobSep=Scan");
    host.scanner.AddSheets({Separator("WnnW"), Separator("nWnW"), Plain()});
    ASSERT_EQ(host.ScanPage(), PixError::BatchSeparation);
    host.Set("ScanAhead", 1);
    EXPECT_EQ(Jobs(host), "PP|f");
}

TEST(SeparatorSheet, IsTheFirstPageOfItsJobAlsoInAnotherForm) {
    for (const char* const settings : {"ScanType=Duplex", "TagBlankSkip=1", "TagBlankSkip=1, BitsPerSample=8"}) {
        ReadingHost host(settings + std::string(", PatchcodeEnable=1"));
        host.scanner.AddSheets({Separator("WnnW"), Plain()});
        ASSERT_EQ(host.ScanPage(), PixError::BatchSeparation);
        host.SetResolution(150);
        EXPECT_EQ(host.ScanAll().size(), 4u) << settings;
    }
}

// A sheet that stays in its job separates behind its second side.
TEST(SeparatorSheet, EndsItsJobAlsoInTwoForms) {
    for (const auto& [setting, value] : {std::pair("XResolution", 150), {"ScanType", 4}}) {
        ReadingHost host("ScanType=Feeder, TagBlankSkip=1, BitsPerSample=8, PatchcodeEnable=1, DetectJobSep=Scan");
        host.scanner.AddSheets({Separator("nWnW"), Plain()});
        ASSERT_EQ(host.ScanPage(), 0);
        host.Set(setting, value);
        EXPECT_EQ(Jobs(host), "b|fb") << setting;
    }
}

// The first one was scanned for its front alone.
TEST(SeparatorSheet, MayBeTheLastThatComesWithOneSide) {
    ReadingHost host("ScanType=Feeder, PatchcodeEnable=1, DetectJobSep=Scan");
    host.scanner.AddSheets({Separator("WnnW"), Separator("nWnW"), Plain()});
    ASSERT_EQ(host.ScanPage(), PixError::BatchSeparation);
    host.Choose("ScanType=Duplex");
    EXPECT_EQ(Jobs(host), "PPb|fb");
}

// No copy is made of it for its patch code, so its size is still open.
TEST(SeparatorSheet, HasAWholeBackThatIsCutToItsSizeAndTurned) {
    ReadingHost host("ScanType=Duplex, TagBlankSkip=1, TagAutoSize=1, PatchcodeEnable=1, DetectJobSep=Scan, "
                     "DataOrientation=Landscape");
    host.scanner.AddSheets({Separator("nWnW"), Plain()});
    const std::vector<host::Page> pages = host.ReadAll();
    ASSERT_EQ(pages.size(), 4u);
    EXPECT_EQ(pages[1].data, pages[3].data);
}

TEST(SeparatorSheet, ThatJamsDoesNotHideTheNext) {
    ReadingHost host("ScanType=Feeder, TagBlankSkip=1, PatchcodeEnable=1, DetectJobSep=Scan");
    host.scanner.AddSheets({Separator("WnnW"), Separator("WnWn")});
    ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper); // its bars have been seen
    host.scanner.SetFault({"PANEL", platform::PaperJam});
    ASSERT_EQ(host.ScanPage(), PixError::Jam);
    EXPECT_EQ(Jobs(host), "|Pb");
}

TEST(SeparatorSheet, IsNotHiddenByTheReverseImage) {
    ReadingHost host("BitsPerSample=1");
    host.BecomeTwainHost();
    host.Choose("TransparencyType=1, ScanType=Feeder, TagBlankSkip=1, PatchcodeEnable=1");
    host.scanner.AddSheet(SheetOf("T", DrawnSide().Patch("nWnW")));
    ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper);
    host.ScanPage();
    EXPECT_EQ(host.Get("JobSepDetected"), 1);
}

TEST(SeparatorSheet, TogetherWithOtherSettings) {
    const std::vector sheets = {Separator("WnnW"), Separator("WnWn"), Separator("nWnW"),
                                Separator("nWWn"), Plain(),           Separator("WWnn")};
    for (const std::string settings :
         {"ScanType=Duplex, TagAutoSize=1, RecognizeDirection=1", "ScanType=Duplex, ScanAhead=1, Deskew=1",
          "ScanType=Duplex, BitsPerSample=8, TagAutoSize=1, TagAutoSizeMedthod=1",
          "ScanType=Feeder, TagBlankSkip=1, TagAutoSize=1", "ScanType=Feeder, TagBlankSkip=1, FilterTextEnhanced=1"}) {
        ReadingHost host(settings + ", PatchcodeEnable=1");
        host.scanner.AddSheets(sheets);
        EXPECT_EQ(Jobs(host), "|Pb|Pb||fb|Pb") << settings;
    }
}

TEST(SeparatorSheet, IsOneJpegLineForAHostThatKnowsNoSeparators) {
    ReadingHost host("SamplesPerPixel=3, Compression=6, PatchcodeEnable=1");
    host.BecomeTwainHost();
    host.scanner.AddSheets({Separator("nWnW"), Plain()});
    const std::vector<host::Page> pages = host.ReadAll();
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_TRUE(pages[0].separates && !pages[1].separates);
    const platform::Bitmap line = DecodedPicture(pages[0].data);
    EXPECT_EQ(std::pair(line.width, line.height), std::pair(pages[0].width, 1));
    EXPECT_EQ(DecodedPicture(pages[1].data).height, pages[1].length);
}
