// Pages come upright, whichever way their sheets were laid into the feeder
#include "tests/driver/detection/reading_host.h"

using namespace testing;

namespace {
// With a black corner at its top left
const DrawnSide& Letter() {
    static const DrawnSide letter = DrawnSide().Black(8, 8, 10, 10).Text(25, 80);
    return letter;
}
DrawnSide Turned(int degrees) { return DrawnSide(Letter()).Turn(degrees); }
// On a sheet of the usual shape
DrawnSide Sideways(int degrees) { return DrawnSide(148, 105).Black(8, 8, 10, 10).Text(25, 60).Turn(degrees); }

// "90: wide, corner": how its text lay, its shape, and whether the black corner is at its top left
std::vector<std::string> Outcomes(ReadingHost& host) {
    std::vector<std::string> outcomes;
    for (const host::Page& page : host.ReadAll()) {
        outcomes.push_back((page.turn ? std::to_string(*page.turn) : "unknown") + ": " +
                           (page.width < page.length   ? "tall"
                            : page.width > page.length ? "wide"
                                                       : "square") +
                           (IsDarkAt(PictureOf(page), 13, 13) ? ", corner" : ""));
    }
    return outcomes;
}
} // namespace

using UprightPages = InEveryForm;
INSTANTIATE_TEST_SUITE_P(, UprightPages, InEveryForm::Forms());

TEST_P(UprightPages, EachSideIsTurnedByItsOwnText) {
    static const std::vector sheets = {SheetOf("a", Sideways(90), Turned(180)),
                                       SheetOf("b", DrawnSide().Black(8, 8, 10, 10), Sideways(270)),
                                       SheetOf("c", Letter())};
    ReadingHost host(With("ScanType=Duplex, RecognizeDirection=1"));
    host.scanner.AddSheets(sheets);
    EXPECT_THAT(Outcomes(host), ElementsAre("90: wide, corner", "180: tall, corner", "unknown: tall, corner",
                                            "270: wide, corner", "0: tall, corner", "unknown: tall"));
}

TEST(UprightPage, TogetherWithOtherSettings) {
    const std::vector sheets = {SheetOf("a", Sideways(90)), SheetOf("b", DrawnSide().Black(8, 8, 10, 10)),
                                SheetOf("c", Turned(180))};
    for (const char* settings :
         {"RecognizeDirection=1, DataOrientation=Landscape", "DataOrientation=270-Degrees, RecognizeDirection=1",
          "RecognizeDirection=1, TagAutoSize=1", "RecognizeDirection=1, TagAutoSize=1, TagAutoSizeMedthod=1",
          "RecognizeDirection=1, Deskew=1", "RecognizeDirection=1, ScanType=Feeder, TagBlankSkip=1",
          "YPosition=300, RecognizeDirection=1"}) {
        ReadingHost host(settings);
        host.scanner.AddSheets(sheets);
        EXPECT_THAT(Outcomes(host), ElementsAre("90: wide, corner", "unknown: tall, corner", "180: tall, corner"))
            << settings;
    }
}

TEST(UprightPage, OfPaperOnBlackGroundAndOfDarkPaper) {
    const platform::Sheet light = SheetOf("a", Turned(180));
    platform::Bitmap picture = Turned(180).Picture();
    for (std::uint8_t& pixel : picture.pixels) pixel = 255 - pixel;
    platform::Sheet dark = light;
    dark.pictures[0] = std::make_shared<const platform::Bitmap>(std::move(picture));
    for (const char* size : {"A6", "A4"}) {
        ReadingHost host("BitsPerSample=8, RecognizeDirection=1, PageSize=" + std::string(size));
        host.scanner.AddSheets({light, dark});
        EXPECT_THAT(host.ReadAll(), Each(Field(&host::Page::turn, Optional(180)))) << size;
    }
}
