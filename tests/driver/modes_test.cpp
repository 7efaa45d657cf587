// Each way to scan pages, from the feeder to the host: what arrives is the picture on the sheet.
#include "driver/tagdefs/page_size_store.h"
#include "host/page.h"
#include "platform/scanner/sheet_image.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/model/model_table.h"
#include "sdklib/tags/measurement.h"
#include "tests/linked_driver.h"
#include "tests/scanned_pages.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <mutex>
#include <random>
#include <sstream>
#include <thread>

namespace {
using namespace host;
using platform::Sheet, platform::Side;

// ---- Sheets and what a scanner sees of them ----

struct Paper {
    std::string name;
    int width, length; // units
};
constexpr auto Units = platform::UnitsFromMillimetres;
const Paper A6{"A6 - 105 x 148 mm", Units(105), Units(148)}, A4{"A4 - 210 x 297 mm", Units(210), Units(297)},
    Letter{"Letter - 8.5 x 11 in", 10200, 13200}, Receipt{"Receipt", Units(80), Units(200)};

// Noise, so that no line or pixel can take another one's place
Sheet NoisySheet(unsigned seed, const Paper& paper) {
    std::minstd_rand random(seed + 1);
    Sheet sheet{.width = paper.width, .length = paper.length};
    for (auto& picture : sheet.pictures) {
        auto bitmap = std::make_shared<platform::Bitmap>(platform::Bitmap{160, 230, 3, {}});
        bitmap->pixels.resize(160 * 230 * 3);
        for (auto& sample : bitmap->pixels) sample = static_cast<std::uint8_t>(random() >> 8);
        picture = bitmap;
    }
    return sheet;
}

struct Look { // of a page
    int dpi = 100, bits = 8, samples = 1;
    platform::Area area; // pixels of the page as the host gets it; no width: all of it
    int rotation = 0;    // of the fed sheet, clockwise
    int jpegQuality = 0;
};

// Where an area of the turned page lies on the fed sheet
platform::Area OnSheet(const platform::Area& area, int width, int length, int rotation) {
    const int right = width - area.width, bottom = length - area.length;
    switch (rotation) {
    case 90: return {area.y, length - area.x - area.width, area.length, area.width};
    case 180: return {right - area.x, bottom - area.y, area.width, area.length};
    case 270: return {width - area.y - area.length, area.x, area.length, area.width};
    default: return area;
    }
}

// Sheets go through the middle of the field, which is 12 inch wide.
std::vector<unsigned char> Draw(const Sheet& sheet, Side side, const Look& look, platform::Area& page) {
    const int unit = platform::UnitsPerInch / look.dpi, width = sheet.width / unit, length = sheet.length / unit;
    const bool sideways = look.rotation % 180 != 0;
    page = look.area.width ? look.area : platform::Area{0, 0, sideways ? length : width, sideways ? width : length};
    const platform::Area part = OnSheet(page, width, length, look.rotation);
    const platform::Area units{((12 * look.dpi - width) / 2 + part.x) * unit, part.y * unit, part.width * unit,
                               part.length * unit};
    platform::SheetImage image(sheet, side,
                               {.xResolution = look.dpi,
                                .yResolution = look.dpi,
                                .area = units,
                                .bitsPerPixel = look.bits * look.samples,
                                .colour = look.samples == 3,
                                .jpegQuality = look.jpegQuality,
                                .rotation = look.rotation},
                               units);
    std::vector<unsigned char> data(size_t(page.width) * page.length * look.samples + 0x10000);
    data.resize(image.Read(data.data(), data.size()));
    return data;
}

// Empty when the page shows this side of the sheet
std::string Difference(const Page& page, const Sheet& sheet, Side side, const Look& look) {
    platform::Area size;
    std::vector<unsigned char> expected = Draw(sheet, side, look, size);
    std::ostringstream text;
    if (page.back != (side == Side::Back)) text << (page.back ? "back" : "front") << " of the sheet; ";
    if (page.width != size.width || page.length != size.length || page.bits != look.bits ||
        page.samples != look.samples || page.xResolution != look.dpi || page.yResolution != look.dpi)
        text << page.Describe() << ", not " << size.width << " x " << size.length << "; ";
    if (page.data.size() != expected.size()) text << page.data.size() << " bytes, not " << expected.size() << "; ";
    if (!text.str().empty()) return text.str();
    if (!page.IsJpeg() && page.photometric == 0)
        for (auto& byte : expected) byte = static_cast<unsigned char>(~byte);
    const size_t lineBytes = page.LineBytes();
    const int lastByte = look.bits == 1 && size.width % 8 ? 0xFF00 >> size.width % 8 & 0xFF : 0xFF; // its pixels
    for (size_t i = 0; i < expected.size(); ++i) {
        const bool endsLine = !page.IsJpeg() && i % lineBytes == lineBytes - 1;
        if ((page.data[i] ^ expected[i]) & (endsLine ? lastByte : 0xFF)) {
            text << "differs in line " << i / lineBytes << ", byte " << i % lineBytes;
            break;
        }
    }
    return text.str();
}

// ---- The host ----

std::vector<Page> ScanAll(Driver& driver) {
    PageReader reader(driver);
    return ReadAll(reader);
}

std::vector<Sheet> Fill(platform::Scanner& scanner, int count, const Paper& paper = A6, unsigned seed = 0) {
    std::vector<Sheet> sheets;
    for (int i = 0; i < count; ++i) sheets.push_back(NoisySheet(seed + i, paper));
    scanner.AddSheets(sheets);
    return sheets;
}

using Sides = std::vector<Side>; // in the order of their pages
const Sides Front{Side::Front}, Back{Side::Back}, Both{Side::Front, Side::Back}, BackFirst{Side::Back, Side::Front};

void ExpectPages(const std::vector<Page>& pages, const std::vector<Sheet>& sheets, const Look& look,
                 const Sides& sides) {
    ASSERT_EQ(pages.size(), sheets.size() * sides.size());
    for (size_t i = 0; i < pages.size(); ++i) {
        const size_t sheet = i / sides.size();
        const Side side = sides[i % sides.size()];
        Look ofSide = look;
        if (side == Side::Back) ofSide.rotation = (360 - look.rotation) % 360; // sheets are turned over like a book's
        EXPECT_EQ(Difference(pages[i], sheets[sheet], side, ofSide), "")
            << (side == Side::Front ? "front" : "back") << " of sheet " << sheet + 1;
    }
}

class Modes : public testing::Test {
protected:
    Modes() { platform::Reset(); }
};

struct Case {
    std::string settings;
    Look look;
    Sides sides = Front;
    Paper paper = A6;
};

void ExpectScan(Driver& driver, platform::Scanner& scanner, int count, const Case& each) {
    SCOPED_TRACE(each.settings);
    const std::vector<Sheet> sheets = Fill(scanner, count, each.paper);
    ExpectPages(ScanAll(driver), sheets, each.look, each.sides);
}

void ExpectScan(platform::Scanner& scanner, int count, const Case& each) {
    try {
        LinkedDriver driver;
        driver.Start();
        driver.Choose("PageSize=" + each.paper.name + ", " + each.settings);
        ExpectScan(driver, scanner, count, each);
    } catch (const std::exception& error) {
        ADD_FAILURE() << each.settings << ": " << error.what();
    }
    scanner.EmptyFeeder();
}

TEST_F(Modes, EveryPageIsThePictureOnItsSheet) {
    const Case cases[] = {
        {"BitsPerSample=1, XResolution=100", {.bits = 1}},
        {"BitsPerSample=8, XResolution=100", {}},
        {"SamplesPerPixel=3, XResolution=100", {.samples = 3}},
        {"BitsPerSample=8, XResolution=150", {.dpi = 150}},
        {"BitsPerSample=1, XResolution=200", {.dpi = 200, .bits = 1}},
        {"BitsPerSample=8, XResolution=240", {.dpi = 240}},
        {"SamplesPerPixel=3, XResolution=300", {.dpi = 300, .samples = 3}},
        {"BitsPerSample=1, XResolution=400", {.dpi = 400, .bits = 1}},
        {"BitsPerSample=1, XResolution=600", {.dpi = 600, .bits = 1}},

        {"BitsPerSample=8, XResolution=100", {}, Front, A4},
        {"SamplesPerPixel=3, XResolution=100", {.samples = 3}, Front, Letter},
        {"BitsPerSample=1, XResolution=100", {.bits = 1}, Front, Receipt},

        {"BitsPerSample=1, XResolution=100, ScanType=Duplex", {.bits = 1}, Both},
        {"BitsPerSample=8, XResolution=100, ScanType=Duplex", {}, Both},
        {"SamplesPerPixel=3, XResolution=100, ScanType=Duplex", {.samples = 3}, Both},
        {"BitsPerSample=8, XResolution=100, ScanType=Duplex, ReverseScanType=1", {}, BackFirst},
        {"BitsPerSample=8, XResolution=100, ReverseScanType=1", {}, Back},

        {"BitsPerSample=8, XResolution=100, XPosition=40, YPosition=25, ImageWidth=200, ImageLength=301",
         {.area = {40, 25, 200, 301}}},
        {"BitsPerSample=1, XResolution=100, XPosition=13, YPosition=25, ImageWidth=200, ImageLength=301",
         {.bits = 1, .area = {13, 25, 200, 301}}},
        {"SamplesPerPixel=3, XResolution=100, ScanType=Duplex, XPosition=40, YPosition=25, ImageWidth=200, "
         "ImageLength=301",
         {.samples = 3, .area = {40, 25, 200, 301}},
         Both},
        {"BitsPerSample=8, XResolution=300, YPosition=26", // all that is left of the page
         {.dpi = 300, .area = {0, 26, 1240, 1722}}},
        {"BitsPerSample=8, XResolution=300, ImageWidth=2047, ImageLength=320", // ten full transfers and an empty one
         {.dpi = 300, .area = {0, 0, 2047, 320}},
         Front,
         A4},

        {"BitsPerSample=8, XResolution=100, DataOrientation=Landscape", {.rotation = 270}},
        {"BitsPerSample=8, XResolution=100, DataOrientation=180-Degrees", {.rotation = 180}},
        {"BitsPerSample=1, XResolution=100, DataOrientation=270-Degrees", {.bits = 1, .rotation = 90}},
        {"SamplesPerPixel=3, XResolution=100, DataOrientation=Landscape, ScanType=Duplex",
         {.samples = 3, .rotation = 270},
         Both},
        {"BitsPerSample=8, XResolution=100, DataOrientation=Landscape, ScanType=Duplex, "
         "XPosition=40, YPosition=25, ImageWidth=200, ImageLength=301",
         {.area = {40, 25, 200, 301}, .rotation = 270},
         Both},

        {"BitsPerSample=8, XResolution=100, ScanAhead=1", {}},
        {"BitsPerSample=1, XResolution=100, ScanAhead=1, ScanType=Duplex", {.bits = 1}, Both},
        {"SamplesPerPixel=3, XResolution=100, ScanAhead=1, ScanType=Duplex", {.samples = 3}, Both},

        {"BitsPerSample=8, XResolution=100, Compression=6", {.jpegQuality = 75}},
        {"SamplesPerPixel=3, XResolution=100, Compression=6, ScanType=Duplex", {.samples = 3, .jpegQuality = 75}, Both},
    };
    const auto inches = [](int millimetres) { return PackRational16(millimetres * 5, 127); };
    PageSizeStore("TQ7730X-Orvik TQ-7730X")
        .Save({.name = Receipt.name, .width = inches(80), .length = inches(200), .units = 2, .custom = true});
    for (const Case& each : cases) ExpectScan(platform::TheScanner(), 2, each);
}

TEST_F(Modes, EachSideHasAFormOfItsOwn) {
    const struct {
        std::string front, back;
        Look ofFront, ofBack;
    } cases[] = {
        {"BitsPerSample=1", "BitsPerSample=8, XResolution=200", {.bits = 1}, {.dpi = 200}},
        {"SamplesPerPixel=3, Compression=6",
         "SamplesPerPixel=1, BitsPerSample=1",
         {.samples = 3, .jpegQuality = 75},
         {.bits = 1}},
        {"BitsPerSample=8", "SamplesPerPixel=3, Compression=6", {}, {.samples = 3, .jpegQuality = 75}},
    };
    for (const auto& [front, back, ofFront, ofBack] : cases) {
        SCOPED_TRACE(front + " / " + back);
        LinkedDriver driver;
        driver.Start();
        // Its edges lie on whole pixels: any other window is moved a little, into the area that the scanner has kept.
        driver.Choose("ScanType=Duplex, XResolution=100, PageSize=" + Letter.name);
        driver.Choose("Window=Front, " + front + ", Window=Back, " + back + ", Window=Both");
        const std::vector<Sheet> sheets = Fill(platform::TheScanner(), 1, Letter);
        const std::vector<Page> pages = ScanAll(driver);
        ASSERT_EQ(pages.size(), 2u);
        EXPECT_EQ(Difference(pages[0], sheets[0], Side::Front, ofFront), "");
        EXPECT_EQ(Difference(pages[1], sheets[0], Side::Back, ofBack), "");
    }
}

TEST_F(Modes, AllModelsScanOverBothConnections) {
    for (const std::string product : platform::Products)
        for (const bool usb : {false, true}) {
            SCOPED_TRACE(product + (usb ? " over USB" : " over SCSI"));
            platform::Scanner& scanner = InstallScanner(product, usb);
            ExpectScan(scanner, 2, {"BitsPerSample=8, XResolution=200, ScanType=Duplex", {.dpi = 200}, Both});
            if (product == "TQ-7730X")
                ExpectScan(scanner, 2, {"SamplesPerPixel=3, XResolution=200", {.dpi = 200, .samples = 3}});
        }
    EXPECT_EQ(ModelName(FIRST_MODEL + int(std::size(platform::Products))), "") << "is a model that no scanner plays";
}

// Ahead of the host, the scanner goes through the whole feeder at one command.
TEST_F(Modes, FiftySheetsInOneGo) {
    platform::Scanner& scanner = platform::TheScanner();
    for (const bool ahead : {false, true}) {
        scanner.ForgetCommands();
        ExpectScan(scanner, 50,
                   {ahead ? "BitsPerSample=1, XResolution=100, ScanType=Duplex, ScanAhead=1"
                          : "BitsPerSample=1, XResolution=100, ScanType=Duplex",
                    {.bits = 1},
                    Both});
        EXPECT_EQ(std::ranges::count(scanner.Commands(), "SCAN", &platform::CommandRecord::name), ahead ? 1 : 50);
    }
}

TEST_F(Modes, SettingsChangeFromStackToStack) {
    const Case cases[] = {
        {"SamplesPerPixel=3, XResolution=150, ScanType=Duplex, ScanAhead=1", {.dpi = 150, .samples = 3}, Both},
        {"SamplesPerPixel=1, BitsPerSample=1, XResolution=200, DataOrientation=Landscape",
         {.dpi = 200, .bits = 1, .rotation = 270},
         Both},
        {"BitsPerSample=8, ScanType=Feeder, ScanAhead=0, Compression=6",
         {.dpi = 200, .rotation = 270, .jpegQuality = 75}},
        {"Compression=1, DataOrientation=Portrait, XPosition=50, ImageWidth=300",
         {.dpi = 200, .area = {50, 0, 300, 1165}}},
        {"ReverseScanType=1, PageSize=" + A4.name, {.dpi = 200}, Back, A4},
    };
    LinkedDriver driver;
    driver.Start();
    driver.Choose("PageSize=" + A6.name);
    for (const Case& each : cases) {
        driver.Choose(each.settings);
        ExpectScan(driver, platform::TheScanner(), 2, each);
        platform::Advance(300); // for so long the feeder counts as empty
    }
}

TEST_F(Modes, TwoScannersAtOnce) {
    struct Work {
        std::string connection, settings;
        platform::Scanner& scanner;
        Look look;
        std::vector<Sheet> sheets = {};
        std::vector<Page> pages = {};
        std::string error = {};
    } works[] = {{"SCSI 3",
                  "SamplesPerPixel=3, XResolution=150, ScanType=Duplex",
                  platform::TheScanner(),
                  {.dpi = 150, .samples = 3}},
                 {"SCSI 4",
                  "BitsPerSample=8, XResolution=200, ScanType=Duplex, ScanAhead=1",
                  platform::AddScanner({.target = 4}),
                  {.dpi = 200}}};
    std::mutex choosing; // there is one setscan.ini
    std::vector<std::thread> hosts;
    for (Work& work : works) {
        work.sheets = Fill(work.scanner, 4, A6, unsigned(&work - works) * 100);
        hosts.emplace_back([&] {
            try {
                std::unique_lock lock(choosing);
                ChooseScanner("TQ-7730X", work.connection);
                LinkedDriver driver;
                driver.Start();
                lock.unlock();
                driver.Choose("PageSize=" + A6.name + ", " + work.settings);
                work.pages = ScanAll(driver);
            } catch (const std::exception& error) {
                work.error = error.what();
            }
        });
    }
    for (std::thread& host : hosts) host.join();
    for (const Work& work : works) {
        EXPECT_EQ(work.error, "") << work.connection;
        ExpectPages(work.pages, work.sheets, work.look, Both);
    }
}

} // namespace
