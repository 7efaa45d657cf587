// The search of one image on the barcode thread, and the log file
#include "driver/FilterProcess/barcode/barcode_log.h"
#include "driver/FilterProcess/barcode/barcode_search.h"
#include "driver/tag_ids.h"
#include "tests/driver/detection/drawn_images.h"
#include "tests/driver/detection/slow_reader.h"
#include "tests/file_content.h"
#include <regex>

using namespace testing;
using namespace korbar;

namespace {
class BarcodeSearch : public OnFreshMachine {
protected:
    BarcodeSearch() {
        wanted->dwMaxCount = 4;
        wanted->dwOrientation = Lying | Standing;
        wanted->dwBarTypeCount = 1;
        wanted->lpBarTypeInfo = new BAR_TYPE_INFO[1]{{AllTypes}};
    }
    std::vector<Barcode> Find(const CImageInfo& page, CFilterParams* requests = nullptr) {
        return FindBarcodes(*reader, page, wanted, requests, [] { return false; });
    }
    std::string Texts(const DrawnSide& side) {
        std::string texts;
        for (const Barcode& barcode : Find(*BiLevelImage(side))) texts += (texts.empty() ? "" : ", ") + *barcode.text;
        return texts;
    }

    std::optional<BarcodeThread> reader{std::in_place};
    const std::shared_ptr<DETECT_BARCODE_INFO> wanted = std::make_shared<DETECT_BARCODE_INFO>();
};

DrawnSide Label(Type type, const std::string& text) { return DrawnSide(60, 20).Barcode(type, text, 5, 5); }
} // namespace

TEST_F(BarcodeSearch, TheOptionsShapeTheText) {
    // clang-format off
    const struct { Type drawn; const char* bars; TypeInfo asked; const char* text; } cases[] = {
        {Code39,        "CODE39X",             {Code39, PutOutCheckDigit},                      "CODE39X"},
        {Code39,        "CODE39X",             {Code39, CheckDigit},                            ""},
        {Code39,        "CODE39W",             {Code39, CheckDigit},                            "CODE39"},
        {Code39,        "CODE39W",             {Code39, CheckDigit | PutOutCheckDigit | StartAndStop}, "*CODE39W*"},
        {Code39,        "+A/K%V$I",            {Code39, PutOutCheckDigit},                      "+A/K%V$I"},
        {Code39,        "+A/K%V$I",            {Code39, FullAscii},                             "a+@\t"},
        {Code39,        "+A8",                 {Code39, FullAscii | CheckDigit},                "a"},
        {Interleaved25, "12345670",            {Interleaved25, CheckDigit},                     "1234567"},
        {Interleaved25, "12345671",            {Interleaved25, CheckDigit},                     ""},
        {Codabar,       "A37859B",             {Codabar, StartAndStop},                         "A37859B"},
        {Codabar,       "A37859+B",            {Codabar, CheckDigit, Modulus16},                "37859"},
        {Codabar,       "A378593B",            {Codabar, CheckDigit, Modulus16},                ""},
        {Codabar,       "A378593B",            {Codabar, CheckDigit | PutOutCheckDigit, Remainder7}, "378593"},
        {Codabar,       "A378594B",            {Codabar, CheckDigit, Remainder7},               ""},
        {UpcA,          "036000291452",        {UpcA, 0},                                       "3600029145"},
        {UpcA,          "036000291452 12",     {UpcA, Header | Addon2},                         "03600029145 12"},
        {UpcE,          "04252614 12345",      {UpcE, PutOutCheckDigit | Addon2},               "4252614"},
        {Ean13,         "4006381333931 52495", {Ean13, Addon5},                                 "4006381333931 52495"},
        {Ean8,          "96385074 34",         {Ean8, AutoAddon},                               "96385074 34"},
        {Ean13,         "4006381333931",       {UpcA},                                          ""},
        {Code128,       "128",                 {Code39},                                        ""},
        {Code128,       "128",                 {21},                                            ""}, // an add-on alone
        {Code93,        "93",                  {Code93},                                        "93"}};
    // clang-format on
    for (const auto& [drawn, bars, asked, text] : cases) {
        wanted->lpBarTypeInfo[0] = asked;
        EXPECT_EQ(Texts(Label(drawn, bars)), text) << bars;
    }
}

TEST_F(BarcodeSearch, LyingCodesComeFirstUpToTheWantedNumber) {
    DrawnSide side(60, 60);
    side.Barcode(Code128, "A", 5, 5).Barcode(Code128, "A", 5, 17);
    side.Barcode(Code128, "B", 5, 35, true).Barcode(Code128, "B", 30, 35, true);
    const struct {
        unsigned most, orientations;
        const char* texts;
    } cases[] = {{4, Lying | Standing, "A, A, B, B"},
                 {3, Lying | Standing, "A, A, B"},
                 {2, Lying | Standing, "A, A"},
                 {4, Lying, "A, A"},
                 {4, Standing, "B, B"}};
    for (const auto& [most, orientations, texts] : cases) {
        wanted->dwMaxCount = most;
        wanted->dwOrientation = orientations;
        EXPECT_EQ(Texts(side), texts);
    }
}

TEST_F(BarcodeSearch, ACodeThatIsCrookedScratchedOrUpsideDownCountsOnce) {
    EXPECT_EQ(Texts(Label(Code39, "ONE").Turn(5)), "ONE");
    for (const int degrees : {-15, 25, 105}) // no line crosses all its bars
        EXPECT_EQ(Texts(DrawnSide(80, 80).Barcode(Code39, "A LONG LOW ONE", 12, 35).Turn(degrees)), "A LONG LOW ONE");
    EXPECT_EQ(Texts(Label(Code39, "ONE").Black(0, 9, 60, 0.3)), "ONE");
    EXPECT_EQ(Texts(Label(Code39, "ONE").Turn(180)), "ONE");
}

TEST_F(BarcodeSearch, WithoutACopyThePageItselfIsReadAndStaysAsItIs) {
    const DrawnSide side = Label(Code39, "PAGE");
    ImagePtr negative = BiLevelImage(side);
    negative->SetWhiteIsZero(false);
    for (const ImagePtr& page : {GreyImage(side), GreyImage(side, 3), std::move(negative)}) {
        const ImagePtr before = page->Clone();
        EXPECT_THAT(Find(*page), ElementsAre(Field(&Barcode::text, "PAGE")));
        EXPECT_TRUE(CImageInfo::IsSameImage(*page, *before));
    }
}

TEST_F(BarcodeSearch, AreaAndPlacesAreInPixelsOfThePage) {
    CImageInfo page;
    page.SetResolution(600, 600);
    CFilterParams requests;
    requests.AddRequest(BiLevelRequest(300), TagId::BarcodeEnable);
    requests.SetPage(0, BiLevelImage(DrawnSide(60, 60).Barcode(Code39, "IN", 5, 20).Barcode(Code39, "OUT", 5, 40)));
    wanted->dwFlags |= OnlyInArea;
    wanted->rcSearchArea = {50, 400, 1400, 800};
    const std::vector<Barcode> found = Find(page, &requests);
    ASSERT_EQ(found.size(), 1u);
    EXPECT_THAT(found[0].place, FieldsAre(118, 472, 306, 236));
}

TEST_F(BarcodeSearch, ALateReaderKeepsWhatItWorksOnAndServesTheNextPage) {
    SlowReader slow;
    EXPECT_EQ(Texts(Label(Code39, "LATE")), "");
    slow.LetGo();
    EXPECT_EQ(Texts(Label(Code39, "NEXT")), "NEXT");
}

TEST_F(BarcodeSearch, TheLogHasALineForEachPageWithBarcodes) {
    const char* const path = "C:\\codes.csv";
    AppendToBarcodeLog(path, {{{Code128, "a\"b\t^\xE4"}, {Code39, std::nullopt}}});
    AppendToBarcodeLog(path, {});
    AppendToBarcodeLog(path, {{{Code39, "NEXT"}}});
    AppendToBarcodeLog("C:\\no folder\\codes.csv", {{{Code39, "LOST"}}});
    const std::regex stamp(R"("\d+/\d+/\d+ \d+:\d\d:\d\d [AP]M")");
    EXPECT_EQ(std::regex_replace(FileContent(path), stamp, "NOW"),
              "NOW,\"a\"\"b^I^^\xE4\",\"error\"\r\nNOW,\"NEXT\"\r\n");
}
