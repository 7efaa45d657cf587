#include "platform/scanner/picture_files.h"
#include "tests/platform/scanner_host.h"
#include "tests/project_files.h"

#include <fstream>
#include <sys/mman.h>
#include <unistd.h>

using platform::Bitmap;
using platform::Sheet;

namespace {

namespace fs = std::filesystem;

constexpr char Png[] = "89504E470D0A1A0A0000000D49484452000000020000000108020000007B40E8DD0000000F4944415478DA63E012"
                       "91D330B20100023700D3E22DED9F0000000049454E44AE426082"; // 0A141E 28323C

std::string Text(const Bytes& bytes) { return {bytes.begin(), bytes.end()}; }

// Grey 128 over 16 x 8 pixels
std::string Jpeg() {
    return Text(platform::EncodeJpeg(16, 8, 1, 90, [](std::uint8_t* line) { std::fill_n(line, 16, 128); }));
}

// As cameras write it: 16 x 8, its left half black, with a resolution and an orientation mark
std::string CameraJpeg(const std::string& density, const std::string& orientation) {
    std::string stream = Text(
        platform::EncodeJpeg(16, 8, 1, 90, [](std::uint8_t* line) { std::fill_n(std::fill_n(line, 8, 0), 8, 255); }));
    const std::string jfif = "FFE00010 4A46494600 0101" + density + "0000";
    const std::string xmp = "FFE10006 68747470"; // the same kind of segment, with other things
    const std::string exif =
        "FFE10022 457869660000 4D4D002A00000008 0001 0112000300000001" + orientation + "0000 00000000";
    return stream.replace(2, 18, Text(FromHex(jfif + xmp + exif)));
}

class PictureFolder {
public:
    PictureFolder() : m_path(platform::HostPath("C:\\pictures")) { fs::create_directory(m_path); }
    ~PictureFolder() { fs::remove_all(m_path); }
    void Write(const std::string& name, const std::string& content) const {
        std::ofstream(m_path / name, std::ios::binary) << content;
    }
    std::string File(const std::string& name) const { return m_path / name; }
    std::string Path() const { return m_path; }

private:
    fs::path m_path;
};

std::string WindowData(int resolution, platform::Area area, const char* composition, const char* form = "00 00",
                       const char* rotation = "0000", const char* exposure = "80 C4 80") {
    char text[240];
    std::snprintf(text, sizeof text,
                  "00000000 0000002C 0000 %04X%04X %08X%08X%08X%08X %s %s 0000 20 0000 %s 000000000000 %s 0000",
                  resolution, resolution, area.x, area.y, area.width, area.length, exposure, composition, form,
                  rotation);
    return text;
}

} // namespace

TEST_F(ScannerTest, DrawsWhatTheWindowAsksFor) {
    constexpr int Left = (14400 - 48) / 2; // of a sheet of 4 x 2 pixels at 100 dpi
    constexpr platform::Area Whole{Left, 0, 48, 24};
    constexpr char Grey[] = "02 08", Colour[] = "05 08", LineArt[] = "00 01";
    const struct {
        std::string window;
        const char* image;
        bool measured = false;
        int shift = 0, extraLines = 0;
        platform::Margins margins = {};
    } Cases[] = {
        {WindowData(100, Whole, Grey), "10 20 30 40 50 60 70 80"},
        {WindowData(100, Whole, Grey, "00 00", "005A"), "50 10 60 20 70 30 80 40"},
        {WindowData(100, Whole, Grey, "00 00", "00B4"), "80 70 60 50 40 30 20 10"},
        {WindowData(100, Whole, Grey, "00 00", "010E"), "40 80 30 70 20 60 10 50"},
        {WindowData(100, Whole, LineArt), "30 F0"},
        {WindowData(100, {Left + 24, 12, 24, 12}, Colour), "70 70 70 80 80 80"},
        {WindowData(200, {Left, 0, 24, 12}, Grey), "10 10 20 20 10 10 20 20"},
        {WindowData(100, {Left - 12, -12, 72, 48}, Grey),
         "00 00 00 00 00 00 00 10 20 30 40 00 00 50 60 70 80 00 00 00 00 00 00 00"},
        {WindowData(100, {Left - 12, -12, 72, 48}, Grey, "00 00", "005A"),
         "00 00 00 00 00 50 10 00 00 60 20 00 00 70 30 00 00 80 40 00 00 00 00 00"},
        {WindowData(100, {0, 0, 1200, 1200}, Grey), "10 20 30 40 50 60 70 80", true},
        {WindowData(100, Whole, Grey), "00 10 20 30 00 50 60 70", false, 12},
        {WindowData(100, {0, 0, 1200, 1200}, Grey), "10 20 30 40 50 60 70 80", true, 12},
        {WindowData(100, Whole, Grey), "10 20 30 40 50 60 70 80 00 00 00 00", false, 0, 1},
        {WindowData(100, Whole, Grey), "00 00 00 00 00 00 10 20 30 40 00 50 60 70 80", true, 0, 0, {12, 12, 0, 0}},
    };
    const AspiHost host;
    const auto picture = std::make_shared<const Bitmap>(Bitmap{4, 2, 1, FromHex("10 20 30 40 50 60 70 80")});
    for (const auto& each : Cases) {
        SCOPED_TRACE(each.window);
        Sheet sheet;
        sheet.width = 48;
        sheet.length = 24;
        sheet.shift = each.shift;
        sheet.extraLines = each.extraLines;
        sheet.margins = each.margins;
        sheet.pictures[0] = picture;
        platform::TheScanner().AddSheet(sheet);
        EXPECT_EQ(host.Write(SetWindow, each.window).result, "good");
        host.Write(DefineMode, std::string("00000000 32 0E 00 00 0000") + (each.measured ? "20" : "00") + "00" +
                                   std::string(16, '0'));
        EXPECT_EQ(host.Write(ScanOne, "00").result, "good");
        EXPECT_EQ(ToHex(host.ReadWholeImage(100).data), each.image);
        host.Do(EjectSheet);
    }
}

// Brightness and threshold: more is lighter. Contrast leaves the middle where it is.
TEST_F(ScannerTest, ExposesThePictureAsItIsTold) {
    constexpr char Grey[] = "02 08", Colour[] = "05 08", LineArt[] = "00 01", Halftone[] = "01 01";
    constexpr char DropNone[] = "00", DropRed[] = "01", DropBlue[] = "03";
    const struct {
        const char *exposure, *composition, *dropOut, *image;
    } Cases[] = {
        {"80 80 00", Grey, DropNone, "00 60 80 FF"},
        {"80 80 80", Grey, DropNone, "00 60 80 FF"},
        {"B0 80 80", Grey, DropNone, "00 9C B5 FF"},
        {"50 80 80", Grey, DropNone, "00 24 40 FF"},
        {"80 80 E0", Grey, DropNone, "00 40 80 FF"},
        {"80 80 20", Grey, DropNone, "40 70 80 C0"},
        {"80 80 80", LineArt, DropNone, "30"},
        {"80 40 80", LineArt, DropNone, "10"},
        {"80 C0 80", LineArt, DropNone, "70"},
        {"80 80 80", Grey, DropRed, "00 D0 80 FF"},
        {"80 80 80", Grey, DropBlue, "00 30 80 FF"},
        {"80 80 80", LineArt, DropRed, "70"},
        {"80 80 80", Halftone, DropRed, "50"},
        {"80 80 80", Colour, DropRed, "00 00 00 D0 30 30 80 80 80 FF FF FF"},
    };
    Sheet sheet;
    sheet.width = 48;
    sheet.length = 12;
    sheet.pictures[0] = std::make_shared<const Bitmap>(Bitmap{4, 1, 3, FromHex("000000 D03030 808080 FFFFFF")});
    const AspiHost host;
    for (const auto& [exposure, composition, dropOut, image] : Cases) {
        SCOPED_TRACE(std::string(exposure) + ", " + composition + ", " + dropOut);
        platform::TheScanner().AddSheet(sheet);
        host.Write(SetWindow, WindowData(100, {7176, 0, 48, 12}, composition, "00 00", "0000", exposure));
        host.Write(DefineMode, std::string("00000000 36 0E 0000 0000 00 ") + dropOut + " 0000 00000000 0000");
        host.Write(ScanOne, "00");
        EXPECT_EQ(ToHex(host.ReadWholeImage(100).data), image);
        host.Do(EjectSheet);
    }
}

TEST_F(ScannerTest, ShowsShadesAsEvenlySpreadDots) {
    const AspiHost host;
    for (const int level : {32, 128, 200}) {
        SCOPED_TRACE(level);
        Sheet sheet;
        sheet.pictures[0] = std::make_shared<const Bitmap>(Bitmap{1, 1, 1, {static_cast<std::uint8_t>(level)}});
        platform::TheScanner().AddSheet(sheet);
        host.Write(SetWindow, WindowData(100, {6000, 1200, 64 * 12, 64 * 12}, "01 01"));
        host.Write(ScanOne, "00");
        const Bytes dots = host.ReadWholeImage().data;
        ASSERT_EQ(dots.size(), 64U * 8);
        for (std::size_t i = 0; i < 8; ++i) { // each stripe of 64 x 8 pixels is as light as the paper
            int white = 0;
            for (std::size_t byte = i * 64; byte < i * 64 + 64; ++byte) white += __builtin_popcount(dots[byte]);
            EXPECT_NEAR(white, 512 * level / 255, 12);
        }
        host.Do(EjectSheet);
    }
}

// At a lower resolution than the picture's a thin line stays, whatever pixel it meets.
TEST_F(ScannerTest, KeepsThinLinesBelowThePicturesResolution) {
    constexpr int Width = 300, Length = 300; // one inch
    Bitmap lines{Width, Length, 1, Bytes(Width * Length, 255)};
    for (int x = 0; x < Width; x += 10)
        for (int y = 0; y < Length; ++y) lines.pixels[y * Width + x] = 0;
    Sheet sheet;
    sheet.width = sheet.length = 1200;
    sheet.pictures[0] = std::make_shared<const Bitmap>(lines);
    const AspiHost host;
    const struct {
        int resolution;
        const char* composition;
        int darkest;
    } Cases[] = {{300, "02 08", 0}, {200, "02 08", 127}, {150, "02 08", 127}, {100, "02 08", 170}, {200, "00 01", 0}};
    for (const auto& [resolution, composition, darkest] : Cases) {
        SCOPED_TRACE(resolution);
        platform::TheScanner().AddSheet(sheet);
        host.Write(SetWindow, WindowData(resolution, {6600, 0, 1200, 1200}, composition, "00 00", "0000", "80 80 80"));
        host.Write(ScanOne, "00");
        const Bytes image = host.ReadWholeImage().data;
        const bool bits = composition[4] == '1';
        int seen = 0;
        for (int x = 0; x < resolution; ++x) seen += bits ? !(image[x / 8] >> (7 - x % 8) & 1) : image[x] <= darkest;
        EXPECT_EQ(seen, 30);
        host.Do(EjectSheet);
    }
}

TEST_F(ScannerTest, PutsTheImageThroughTheTablesOfItsSide) {
    constexpr char RedFront[] = "2A 00 03 00 90 00 00 01 00 00", GreenBack[] = "2A 00 03 00 C8 00 00 01 00 00";
    const std::string ones(512, '1');
    const AspiHost host;
    for (const char* table : {RedFront, GreenBack}) EXPECT_EQ(host.Write(table, ones).result, "good");
    std::string window = WindowData(100, {7200, 0, 12, 12}, "05 08");
    for (const char* image : {"FF FF FF", "11 FF FF"}) {
        platform::TheScanner().AddSheet();
        host.Write(SetWindow, window);
        host.Write(ScanOne, "00");
        EXPECT_EQ(ToHex(host.ReadWholeImage(100).data), image);
        window.replace(window.size() - 4, 2, "08");
    }
}

// The side that is kept is drawn anew, as the latest window wants it.
TEST_F(ScannerTest, RescansWithAnotherWindow) {
    platform::TheScanner().AddSheet();
    const AspiHost host;
    constexpr platform::Area Inch{7200, 1200, 1200, 1200};
    host.Write(DefineMode, "00000000 30 0E 00 00 00 09 00000000 00000000 0000");
    host.Write(SetWindow, WindowData(100, Inch, "02 08"));
    host.Write(ScanOne, "00");
    EXPECT_EQ(host.ReadWholeImage().data.size(), 100U * 100);
    host.Write(SetWindow, WindowData(300, Inch, "05 08"));
    host.Write(Rescan, "00");
    EXPECT_EQ(host.ReadWholeImage().data.size(), 300U * 300 * 3);
    host.Write(SetWindow, WindowData(300, Inch, "02 08", "80 4B"));
    host.Write(Rescan, "00");
    const Bytes stream = host.ReadWholeImage().data;
    EXPECT_EQ(ToHex({stream.data() + stream.size() - 2, 2}), "FF D9");
    const PictureFolder folder;
    folder.Write("a.jpg", Text(stream));
    const Bitmap image = platform::ReadPictureFile(folder.File("a.jpg"));
    EXPECT_TRUE(image.width == 300 && image.height == 300 && image.samples == 1);
    EXPECT_EQ(image.pixels, Bytes(300 * 300, 255));
}

TEST_F(ScannerTest, FeedsPicturesOfAFolder) {
    const PictureFolder folder;
    folder.Write("IMG_2.PNG", Text(FromHex(Png)));
    folder.Write("IMG_1-back.pgm", "P5\n# by hand\n2 1\n100\n\x32\x64");
    folder.Write("img_10-Front.pbm", "P4 9 1\n\xA0\x80");
    folder.Write("IMG_10-BACK.ppm", "P6 1 1 255\nabc");
    folder.Write("IMG_11.pnm", "P6 1 1 255\nabc");
    folder.Write("IMG_12.jpg", Jpeg());
    folder.Write("IMG_2.ppm", "P6 1 1 255\nabc"); // the sheet has a front
    folder.Write("img_1.TXT", "80.5 150\n");
    folder.Write("IMG_2.txt", "-3 150\n");
    folder.Write("letter.pdf", "%PDF");
    folder.Write("IMG_12.xmp", "<x>"); // beside the picture
    folder.Write("Thumbs.db", "");
    folder.Write("IMG_13", Jpeg()); // its content tells what it is
    folder.Write("._IMG_3.jpg", "");
    fs::create_directory(folder.File("more"));
    const int leftOutBefore = platform::PicturesLeftOut();
    testing::internal::CaptureStderr();
    ASSERT_EQ(setenv("SCANNER_SHEETS", folder.Path().c_str(), 1), 0);
    platform::ResetScanners();
    unsetenv("SCANNER_SHEETS");
    const std::string warnings = testing::internal::GetCapturedStderr();
    EXPECT_EQ(std::count(warnings.begin(), warnings.end(), '\n'), 2) << warnings;

    const struct {
        const char* size;
        const char *front, *back; // as colours, at the left and the right half of the sheet
    } Sheets[] = {
        {"00 00 0E DB 00 00 1B AE", "7F 7F 7F FF FF FF", "FF FF FF FF FF FF"}, // a back alone is a front
        {"00 00 36 CF 00 00 1B 68", "0A 14 1E 28 32 3C", "FF FF FF FF FF FF"},
        {"00 00 36 CF 00 00 06 17", "FF FF FF FF FF FF", "61 62 63 61 62 63"},
        {"00 00 26 C1 00 00 26 C1", "61 62 63 61 62 63", "FF FF FF FF FF FF"},
        {"00 00 36 CF 00 00 1B 68", "80 80 80 80 80 80", "FF FF FF FF FF FF"},
        {"00 00 36 CF 00 00 1B 68", "80 80 80 80 80 80", "FF FF FF FF FF FF"},
    };
    const AspiHost host;
    for (const auto& sheet : Sheets) {
        SCOPED_TRACE(sheet.front);
        ASSERT_EQ(host.Do(LoadSheet).result, "good");
        const Bytes size = host.Read("28 00 80 00 00 00 00 00 10 00", 16).data;
        EXPECT_EQ(ToHex({size.data() + 8, 8}), sheet.size);
        for (const char* id : {"00", "01"}) {
            std::string window = WindowData(100, {7200 - 1200, 600, 2400, 12}, "05 08");
            window.replace(18, 2, id);
            host.Write(SetWindow, window);
        }
        host.Write(ScanTwo, "0001");
        for (const char* side : {sheet.front, sheet.back}) {
            const Bytes line = host.ReadWholeImage(601).data;
            ASSERT_EQ(line.size(), 600U);
            EXPECT_EQ(ToHex({line.data(), 3}) + " " + ToHex({line.data() + 597, 3}), side);
        }
    }
    EXPECT_EQ(host.Do(LoadSheet).result, "3/3A00");
    EXPECT_EQ(platform::PicturesLeftOut() - leftOutBefore, 2);
}

// Of a picture without a file for its size: what it tells itself, else its shape
TEST_F(ScannerTest, SheetsHaveTheSizeOfTheirPictures) {
    std::string png = Text(FromHex(Png));
    png.insert(33, Text(FromHex("00000009704859730000002800000028015CC73F55")));
    const PictureFolder folder;
    const struct {
        const char* name;
        std::string content;
        int width, length; // millimetres
        bool isGuess = false;
    } Sheets[] = {
        {"1-front.png", png, 50, 25},
        {"2-front.jpg", CameraJpeg("01 0004 0004", "0001"), 101, 50},
        {"3-front.jpg", CameraJpeg("01 0004 0004", "0006"), 50, 101}, // held upright
        {"4-front.jpg", CameraJpeg("00 0001 0001", "0008"), 148, 297, true},
        {"9-back.pgm", "P5 99 70 255 " + std::string(99 * 70, ' '), 297, 210},
        {"10-front.pgm", "P5 1 1 255 a", 210, 210, true},
    };
    for (const auto& sheet : Sheets) folder.Write(sheet.name, sheet.content);
    platform::TheScanner().AddSheets(platform::SheetsFromFolder(folder.Path()));
    for (const auto& [name, content, width, length, isGuess] : Sheets) {
        SCOPED_TRACE(name);
        testing::internal::CaptureStderr();
        ASSERT_EQ(AspiHost().Do(LoadSheet).result, "good");
        const std::string message = testing::internal::GetCapturedStderr();
        EXPECT_EQ(message.find(".txt can give width and length") != message.npos, isGuess) << message;
        const Bytes size = AspiHost().Read("28 00 80 00 00 00 00 00 10 00", 16).data;
        const auto millimetres = [&](int at) { return (size[at] << 8 | size[at + 1]) * 254 / 12000; };
        EXPECT_NEAR(millimetres(10), width, 1);
        EXPECT_NEAR(millimetres(14), length, 1);
        AspiHost().Do(EjectSheet);
    }
    const Bitmap upright = platform::ReadPictureFile(folder.File("3-front.jpg")); // the left has become the top
    EXPECT_TRUE(upright.width == 8 && upright.pixels.front() < 9 && upright.pixels[7] < 9 &&
                upright.pixels.back() > 250);
}

TEST_F(ScannerTest, SixteenBitsAreAsDarkAsEight) {
    const PictureFolder folder;
    folder.Write("a.png", Text(FromHex("89504E470D0A1A0A0000000D49484452000000010000000110000000006AEE4716"
                                       "0000000B49444154789C637070000000C30081DFDF82E60000000049454E44AE426082")));
    EXPECT_EQ(platform::ReadPictureFile(folder.File("a.png")).pixels, Bytes{0x40});
}

TEST_F(ScannerTest, SamplesAreFiveGoodSheets) {
    testing::internal::CaptureStderr();
    platform::TheScanner().AddSheets(platform::SheetsFromFolder(ProjectFile("samples")));
    for (int sheet = 0; sheet < 5; ++sheet) {
        EXPECT_EQ(AspiHost().Do(LoadSheet).result, "good");
        EXPECT_EQ(AspiHost().Do(EjectSheet).result, "good");
    }
    EXPECT_EQ(AspiHost().Do(LoadSheet).result, "3/3A00");
    EXPECT_EQ(testing::internal::GetCapturedStderr(), "");
}

TEST_F(ScannerTest, AFolderWithoutSheetsIsNamed) {
    const PictureFolder folder;
    fs::create_directory(folder.File("letters"));
    testing::internal::CaptureStderr();
    EXPECT_TRUE(platform::SheetsFromFolder(folder.Path()).empty());
    EXPECT_EQ(testing::internal::GetCapturedStderr(), folder.Path() + ": no sheets: no pictures lie directly in it\n");
}

// A sheet whose picture cannot be used is left out with one message; the next one comes.
TEST_F(ScannerTest, DamagedPicturesAreLeftOut) {
    std::string hugePng = Text(FromHex(Png));
    hugePng[16] = hugePng[20] = 0x7F;
    constexpr char Cmyk[] = "FFD8 FFC0 0014 08 0001 0001 04 011100 021100 031100 041100"
                            "FFDA 000E 04 0100 0200 0300 0400 003F00";
    const struct {
        std::string picture;
        const char* reason;
    } pictures[] = {{Text(FromHex(Png)).substr(0, 50), "the picture is damaged (Read Error)"},
                    {hugePng, "the picture is"},
                    {"", "the file is empty"},
                    {"II*", "only PNG, JPEG and binary PBM, PGM and PPM can be read"},
                    {Jpeg().substr(0, Jpeg().size() / 2), "the picture is damaged"},
                    {Text(FromHex(Cmyk)), "the picture is in CMYK"},
                    {"P5 99999999 99999999 255\n", "the picture is larger than the scanner's field"},
                    {"P5 60000 1200 255\nabc", "the file is cut short"},
                    {"P5 0 5 255\n", "the picture is empty"},
                    {"P5 2 2 65535\nabcdefgh", "only 8 bits a sample can be read"},
                    {"P4 20 20\nabc", "the file is cut short"},
                    {"P6 2 x 255\nabcdef", "the header is damaged"}};
    const PictureFolder folder;
    for (const auto& [picture, reason] : pictures) {
        SCOPED_TRACE(picture.substr(0, 30));
        folder.Write("1-front.png", picture);
        platform::TheScanner().AddSheets(platform::SheetsFromFolder(folder.Path()));
        platform::TheScanner().AddSheet();
        testing::internal::CaptureStderr();
        EXPECT_EQ(AspiHost().Do(LoadSheet).result, "good");
        const std::string message = testing::internal::GetCapturedStderr();
        EXPECT_TRUE(message.starts_with(folder.File("1-front.png") + ": sheet not scanned: " + reason)) << message;
        EXPECT_EQ(std::count(message.begin(), message.end(), '\n'), 1) << message;
        AspiHost().Do(EjectSheet);
        EXPECT_EQ(platform::TheScanner().Ejected().back().name, "");
    }
}

// Whatever a single wrong byte or a missing end makes of a file, it is read or refused.
TEST_F(ScannerTest, DamagedPicturesDoNoHarm) {
    const int file = memfd_create("picture", 0); // thousands of files on a disk take their time
    const std::string path = "/proc/self/fd/" + std::to_string(file);
    int refused = 0;
    const auto read = [&](const std::string& content) {
        ASSERT_EQ(ftruncate(file, 0), 0);
        ASSERT_EQ(pwrite(file, content.data(), content.size(), 0), static_cast<ssize_t>(content.size()));
        try {
            const Bitmap image = platform::ReadPictureFile(path);
            EXPECT_EQ(image.pixels.size(), std::size_t(image.width) * image.height * image.samples);
        } catch (const std::runtime_error&) {
            ++refused;
        }
    };
    for (const std::string& good :
         {Text(FromHex(Png)), CameraJpeg("01 0004 0004", "0006"), std::string("P6 2 1 255\nabcdef")}) {
        read(good);
        EXPECT_EQ(refused, 0);
        for (std::size_t i = 0; i < good.size(); ++i) {
            read(good.substr(0, i));
            for (const int change : {1, 0x80, 0xFF}) {
                std::string bad = good;
                bad[i] = static_cast<char>(bad[i] ^ change);
                read(bad);
            }
        }
        EXPECT_GE(std::exchange(refused, 0), static_cast<int>(good.size()));
    }
    close(file);
}
