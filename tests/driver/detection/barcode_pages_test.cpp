// The barcodes of a page reach the host behind its data, and the log file
#include "driver/FilterProcess/libraries/filter_library.h"
#include "tests/driver/detection/reading_host.h"
#include "tests/driver/detection/slow_reader.h"
#include "tests/file_content.h"
#include <thread>

using namespace testing;
using namespace korbar;

namespace {
// For each page its barcodes, as "type text"
std::vector<std::string> Codes(const std::vector<host::Page>& pages) {
    std::vector<std::string> all;
    for (const host::Page& page : pages) {
        std::string& codes = all.emplace_back();
        for (const host::Barcode& code : page.barcodes)
            codes += (codes.empty() ? "" : ", ") + std::to_string(code.type) + ' ' + code.text;
    }
    return all;
}
platform::Sheet Labelled(const std::string& text) { return SheetOf(text, DrawnSide().Barcode(Code128, text, 20, 30)); }

void ExpectInPlace(const host::Page& page, const host::Barcode& code, double x, double y, double length) {
    const auto millimetres = [&](int pixels) { return pixels * 25.4 / page.xResolution; };
    EXPECT_NEAR(millimetres(code.x), x, 1);
    EXPECT_NEAR(millimetres(code.y), y, 1);
    EXPECT_NEAR(millimetres(code.length), length, 1);
}
} // namespace

using BarcodePages = InEveryForm;
INSTANTIATE_TEST_SUITE_P(, BarcodePages, InEveryForm::Forms());

TEST_P(BarcodePages, EverySymbologyLyingOrStanding) {
    DrawnSide front, back;
    front.Barcode(Ean8, "96385074", 10, 10).Barcode(Ean13, "4006381333931", 10, 30);
    front.Barcode(Code39, "A-1", 10, 60, true).Barcode(Interleaved25, "123456", 50, 60, true);
    back.Barcode(Codabar, "A40156B", 10, 10).Barcode(UpcE, "04252614", 10, 30);
    back.Barcode(Code128, "a\"b", 10, 60, true).Barcode(UpcA, "036000291452", 50, 60, true);
    ReadingHost host(With("ScanType=Duplex, BarcodeEnable=1, BarLogFile=C:\\codes.csv"));
    host.scanner.AddSheets({SheetOf("codes", front, back), SheetOf("text", DrawnSide().Text(10, 60))});

    const std::vector<host::Page> pages = host.ReadAll();
    ASSERT_THAT(Codes(pages), ElementsAre("1 96385074, 2 4006381333931, 3 A-1, 4 123456",
                                          "12 40156, 13 425261, 15 a\"b, 18 3600029145", "", ""));
    ExpectInPlace(pages[0], pages[0].barcodes[1], 10, 30, DrawnSide::BarLength);
    EXPECT_THAT(FileContent("C:\\codes.csv"),
                MatchesRegex("\"[^\"]+\",\"96385074\",\"4006381333931\",\"A-1\",\"123456\"\r\n"
                             "\"[^\"]+\",\"40156\",\"425261\",\"a\"\"b\",\"3600029145\"\r\n"));
}

TEST(BarcodePage, TheSettingsSayWhatIsRead) {
    DrawnSide side;
    side.Barcode(Code39, "+A8", 10, 10).Barcode(Code39, "+A8", 10, 25).Barcode(Ean13, "4006381333931 12", 10, 40);
    side.Barcode(Codabar, "A378593B", 70, 70, true);
    const platform::Sheet sheet = SheetOf("codes", side, DrawnSide().Barcode(Code128, "back", 10, 10));
    const struct {
        const char *settings, *front, *back;
    } cases[] = {
        {"BarAutoReadBack=0", "3 +A8, 3 +A8, 2 4006381333931, 12 378593", ""},
        {"BarAutoReadFront=0", "", "15 back"},
        {"Barcode39=0, BarAddonEan=Auto, BarChecksumCodabar=1, BarCodabarMethod=7DR, BarOutputChecksumCodabar=0",
         "2 4006381333931 12, 12 37859", "15 back"},
        {"BarType=28, BarTypeCount=1, BarSearchCount=1, BarChecksumCode39=1, BarOutputChecksumCode39=0, "
         "BarOutputStSpCode39=1",
         "3 *a*", ""},
        {"BarSearchArea=1, BarSearchY=38, BarSearchXEnd=60", "2 4006381333931", ""},
        {"BarOrientationCount=1, BarSearchOrientation=2", "12 378593", ""}};
    for (const auto& [settings, front, back] : cases) {
        ReadingHost host(std::string("ScanType=Duplex, BarcodeEnable=1, ") + settings);
        host.scanner.AddSheet(sheet);
        EXPECT_THAT(Codes(host.ReadAll()), ElementsAre(front, back)) << settings;
    }
}

TEST(BarcodePage, PlacesAreThoseOnThePageThatTheHostGets) {
    const platform::Sheet upright = SheetOf("a", DrawnSide().Barcode(Code128, "X", 20, 30).Text(60, 110));
    const platform::Sheet sideways = SheetOf("b", DrawnSide(148, 105).Barcode(Code128, "X", 20, 30).Text(50).Turn(90));
    const struct {
        const char* settings;
        const platform::Sheet& sheet;
    } cases[] = {{"XResolution=400", upright},
                 {"DataOrientation=Landscape", sideways},
                 {"RecognizeDirection=1", sideways},
                 {"RecognizeDirection=1, TagAutoSize=1", sideways},
                 {"Deskew=1", upright},
                 {"FilterTextEnhanced=1", upright},
                 {"PageSize=A4, TagAutoSize=1", upright},
                 {"PageSize=A4, TagAutoSize=1, TagAutoSizeMedthod=1", upright},
                 {"PageSize=A4, BitsPerSample=8, TagAutoSize=1, TagAutoSizeMedthod=1, Deskew=1", upright},
                 {"ScanType=Feeder, TagBlankSkip=1", upright}};
    for (const auto& [settings, sheet] : cases) {
        SCOPED_TRACE(settings);
        ReadingHost host(settings + std::string(", BarcodeEnable=1"));
        host.scanner.AddSheet(sheet);
        const std::vector<host::Page> pages = host.ReadAll();
        EXPECT_THAT(Codes(pages), ElementsAre("15 X"));
        for (const host::Page& page : pages)
            for (const host::Barcode& code : page.barcodes) ExpectInPlace(page, code, 20, 30, DrawnSide::BarLength);
    }
}

// Its far end lies beyond the unturned page.
TEST(BarcodePage, AnAreaThatNobodyHasSetReachesTheEndOfATurnedPage) {
    const platform::Sheet sheet = SheetOf("far", DrawnSide(148, 105).Barcode(Code128, "X", 120, 30).Text(50).Turn(90));
    for (const char* const turn : {"DataOrientation=Landscape", "RecognizeDirection=1"}) {
        ReadingHost host(turn + std::string(", BarcodeEnable=1, BarSearchArea=1"));
        host.scanner.AddSheet(sheet);
        EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("15 X")) << turn;
    }
}

TEST(BarcodePage, EachWindowHasItsCodes) {
    ReadingHost host("WindowCountFront=2, BarcodeEnable=1");
    host.scanner.AddSheets({Labelled("one"), Labelled("two")});
    EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("15 one", "15 one", "15 two", "15 two"));
}

TEST(BarcodePage, ASideBehindASkippedOneIsReadInItsOwnCopy) {
    ReadingHost host(
        "BitsPerSample=8, ScanType=Feeder, TagBlankSkip=1, ScanAhead=1, BarcodeEnable=1, BarAutoReadBack=0");
    host.scanner.AddSheets({Labelled("one"), Labelled("two")});
    EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("15 one", "15 two"));
    constexpr int OfEachSheet = 4; // both sides to judge them, the copy, the page; one more finds the feeder empty
    EXPECT_EQ(std::ranges::count(host.scanner.Commands(), "RESCAN", &platform::CommandRecord::name),
              2 * OfEachSheet + 1);
}

TEST(BarcodePage, ThoseOfADroppedSeparatorGoWithIt) {
    ReadingHost host("PatchcodeEnable=1, BarcodeEnable=1, ScanAhead=1");
    host.scanner.AddSheets({SheetOf("T", DrawnSide().Patch("nWnW").Barcode(Code128, "T", 20, 60)), Labelled("one"),
                            SheetOf("II", DrawnSide().Patch("WnnW").Barcode(Code128, "II", 20, 60)), Labelled("two")});
    EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("", "15 one", "", "15 II", "15 two"));
}

TEST(BarcodePage, WithoutAScannerThereAreSamples) {
    ReadingHost host("BarcodeEnable=1",
                     [] { WritePrivateProfileStringA("TQ7730X", "Connection", "None", "setscan.ini"); });
    host::Page page;
    ASSERT_TRUE(host::PageReader(host).Read(page));
    EXPECT_THAT(Codes({page}), ElementsAre("3 code39 barcode, 2 ean13 barcode, 10 Patch III"));
}

TEST(BarcodePage, ReadingIsOfferedOnlyWithALibraryThatSaysYes) {
    const std::pair<void (*)(), size_t> cases[] = {
        {[] { platform::RemoveLibrary(FileName); }, 1},
        {[] { platform::RemoveExport(FileName, KorBarReleaseInfoA.name); }, 1},
        {[] { platform::ReplaceExport(FileName, KorBarEnabled.name, platform::Export(+[] { return 1; })); }, 0}};
    for (const auto& [prepare, boxes] : cases) {
        ScanningHost host(prepare);
        host.Set("BarcodeEnable", 1);
        EXPECT_EQ(host.Get("BarcodeEnable"), 0);
        EXPECT_EQ(platform::Boxes().size(), boxes);
    }
}

TEST(BarcodePage, CodesCountWhateverTheLibraryAnswers) {
    ReadingHost host("BarcodeEnable=1");
    static ExportPointer<KorBarDetectBarcodeA> detect;
    detect = CFilterLibrary(FileName).GetProc(KorBarDetectBarcodeA);
    const auto answersMore = +[](const Request* request, Result* result) -> int {
        detect(request, result);
        return ERROR_NOT_ENOUGH_MEMORY;
    };
    platform::ReplaceExport(FileName, KorBarDetectBarcodeA.name, platform::Export(answersMore));
    host.scanner.AddSheet(Labelled("good"));
    EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("15 good"));
}

TEST(BarcodePage, ALibraryWithoutMemoryEndsThePageAndTheNextOneIsRead) {
    const auto detectWith = [](ExportPointer<KorBarDetectBarcodeA> function) {
        platform::ReplaceExport(FileName, KorBarDetectBarcodeA.name, platform::Export(function));
    };
    for (const std::string kind : {"BitsPerSample=1", "BitsPerSample=8, Compression=6"}) {
        ReadingHost host(kind + ", BarcodeEnable=1");
        const auto detect = CFilterLibrary(FileName).GetProc(KorBarDetectBarcodeA);
        detectWith([](const Request*, Result* result) { return result->count = NoMemory; });
        host.scanner.AddSheet(Labelled("lost"));
        EXPECT_EQ(host.ScanPage(), PixError::NoMemory) << kind;
        detectWith(detect);
        platform::Advance(1000); // the driver remembers an empty feeder for a moment
        host.scanner.AddSheet(Labelled("next"));
        EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("15 next")) << kind;
    }
}

TEST(LateBarcodeReader, CostsThePageItsCodesAndNoMore) {
    ReadingHost host("BarcodeEnable=1");
    SlowReader slow;
    host.scanner.AddSheet(Labelled("late"));
    const std::vector<host::Page> pages = host.ReadAll();
    ASSERT_THAT(Codes(pages), ElementsAre(""));
    EXPECT_EQ(pages[0].data.size(), pages[0].LineBytes() * size_t(pages[0].length));
    slow.LetGo();
    platform::Advance(1000); // the driver remembers an empty feeder for a moment
    host.scanner.AddSheet(Labelled("next"));
    EXPECT_THAT(Codes(host.ReadAll()), ElementsAre("15 next"));
}

TEST(LateBarcodeReader, HoldsUpNeitherACancelNorTheEndOfTheDriver) {
    ReadingHost host("BarcodeEnable=1");
    SlowReader slow(0);
    host.scanner.AddSheet(Labelled("late"));
    ModuleRecord level{};
    for (const host::Message message : {host::Message::NewStack, host::Message::NewPage})
        ASSERT_EQ(host.Send(message, 0, &level), 0);
    slow.WaitUntilBusy();
    const DWORD before = GetTickCount();
    host.Send(host::Message::ScanAheadClear);
    platform::FreezeClock(); // the five seconds pass at once
    host.End();
    EXPECT_LT(GetTickCount() - before, 60000u);
    slow.LetGo();
    slow.WaitForItsThread();
}

// The cancel ends the scan thread, which is at the next sheet, before the filter thread looks for it.
TEST(LateBarcodeReader, DoesNotHoldUpACancelThatTheScanThreadSawFirst) {
    ReadingHost host("BarcodeEnable=1, ScanAhead=1");
    SlowReader slow(0);
    host.scanner.AddSheets({Labelled("late"), Labelled("next")});
    std::promise<void> atNextSheet;
    int scans = 0;
    host.scanner.BeforeCommand([&](const std::string& name) {
        if (name != "RESCAN" || ++scans != 3) return; // a copy and the page for each sheet
        atNextSheet.set_value();
        while (!host.Inside().m_bScanCancel) std::this_thread::yield();
    });
    ModuleRecord level{};
    for (const host::Message message : {host::Message::NewStack, host::Message::NewPage})
        ASSERT_EQ(host.Send(message, 0, &level), 0);
    slow.WaitUntilBusy();
    atNextSheet.get_future().wait();
    const DWORD before = GetTickCount();
    host.Send(host::Message::ScanAheadClear);
    EXPECT_LT(GetTickCount() - before, 50000u);
    host.scanner.BeforeCommand({});
    slow.LetGo();
    host.End();
    slow.WaitForItsThread();
}
