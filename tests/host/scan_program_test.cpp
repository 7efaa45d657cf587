// The scanning program as its user meets it
#include "platform/scanner/picture_files.h"
#include "tests/drawn_sheets.h"
#include <algorithm>
#include <array>
#include <csignal>
#include <cstdio>
#include <cstring>
#include <fcntl.h>
#include <filesystem>
#include <fstream>
#include <gmock/gmock.h>
#include <set>
#include <sys/file.h>
#include <tiffio.h>
#include <unistd.h>

using namespace testing;

namespace {
class ScanProgram : public Test {
protected:
    ScanProgram() : m_Folder(std::filesystem::temp_directory_path() / ("scan-" + std::to_string(getpid()))) {
        std::filesystem::create_directories(m_Folder / "sheets");
        for (const char* name : {"01-front.pgm", "02-front.pgm"}) // of the shape of A4
            std::ofstream(m_Folder / "sheets" / name) << "P5 70 99 255 " << std::string(70 * 99, 'Z');
    }
    ~ScanProgram() override { std::filesystem::remove_all(m_Folder); }

    void Lay(const std::string& name, const DrawnSide& side) { // on a sheet of A6
        const platform::Bitmap& picture = side.Picture();
        std::ofstream(m_Folder / "sheets" / (name + ".pgm"))
            << "P5 " << picture.width << ' ' << picture.height << " 255 "
            << std::string(picture.pixels.begin(), picture.pixels.end());
        std::ofstream(m_Folder / "sheets" / (name.substr(0, 2) + ".txt")) << "105 148";
    }
    std::set<std::string> Files() const {
        std::set<std::string> names;
        for (const auto& file : std::filesystem::directory_iterator(m_Folder / "out"))
            names.insert(file.path().filename());
        return names;
    }
    void Start(const std::string& options, const std::string& before = "") {
        const std::string program =
            std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "scan";
        const std::string folder = m_Folder;
        m_Program = popen(("cd " + folder + " && export PLATFORM_ROOT=" + folder + "/root && " + before + " '" +
                           program + "' " + options + " 2>&1")
                              .c_str(),
                          "r");
    }
    int Finish() { // its wait status
        m_Output.clear();
        std::array<char, 4096> text;
        while (const size_t count = std::fread(text.data(), 1, text.size(), m_Program))
            m_Output.append(text.data(), count);
        return pclose(m_Program);
    }
    int Run(const std::string& options) {
        Start(options);
        return WEXITSTATUS(Finish());
    }
    std::filesystem::path m_Folder;
    std::string m_Output;
    FILE* m_Program = nullptr;
};
} // namespace

TEST_F(ScanProgram, ScansWhatLiesInTheFeeder) {
    EXPECT_EQ(Run("--sheets sheets --set xresolution=100 --set BitsPerSample=8 --set PageSize=A4"), 0);
    EXPECT_EQ(m_Output,
              "page 1 front: 826 x 1169, grey 8 bit, 100 dpi\npage 2 front: 826 x 1169, grey 8 bit, 100 dpi\n");
    EXPECT_TRUE(exists(m_Folder / "out/page-002-front.png"));
}

TEST_F(ScanProgram, TellsWhatTheDriverFinds) {
    Lay("01-front", DrawnSide().Patch("nWnW"));
    Lay("02-front", DrawnSide().Barcode(korbar::Code128, "a\"\n", 25.4, 25.4).Text(50, 100).Turn(180));
    const std::string options = "--sheets sheets --set PageSize=A6 --set XResolution=100 --set PatchcodeEnable=1 ";
    EXPECT_EQ(Run(options + "--set RecognizeDirection=1 --set BarcodeEnable=1"), 0);
    EXPECT_THAT(m_Output,
                MatchesRegex("separator\n"
                             "page 1 front: 413 x 582, black and white 1 bit, 100 dpi, text lay at 180 degrees\n"
                             R"(barcode Code 128 "a\\"\\x0A" at (99|100), (99|100), size [0-9]+ x 39)"
                             "\n"));
    EXPECT_THAT(Files(), ElementsAre("page-001-front.png"));

    EXPECT_EQ(
        Run(options + "--format tiff --set DetectJobSep=Scan --set EndorserString=Paid --set EndorserAddonEnable=1"),
        0);
    EXPECT_THAT(m_Output, MatchesRegex("page 1 front: .*, printed \"Paid\"\nseparator\npage 2 front: .*\"Paid\"\n"));
    EXPECT_THAT(Files(), UnorderedElementsAre("page-001-front.png", "pages.tif", "pages-2.tif")) << "one for each job";
}

TEST_F(ScanProgram, NamesASecondWindow) {
    EXPECT_EQ(Run("--sheets sheets --set PageSize=A6 --set XResolution=100 --set ScanType=Duplex "
                  "--set WindowCountFront=2 --set TagBlankSkip=1"), // which keeps every side here
              0);
    EXPECT_THAT(m_Output, HasSubstr("\npage 1 front, window 2: "));
    EXPECT_THAT(Files(), UnorderedElementsAre("page-001-front.png", "page-001-front-2.png", "page-001-back.png",
                                              "page-002-front.png", "page-002-front-2.png", "page-002-back.png"));
}

TEST_F(ScanProgram, RemembersTheModelThatItFinds) {
    for (const char* name : {"\"Orvik TQ-5520\"", "tq-3410", "\"orvik tq-5520\""})
        EXPECT_EQ(Run("--connection \"scsi 3\" --tags --model " + std::string(name)), 0) << m_Output;
    EXPECT_EQ(Run("--model Unknown"), 2);
    EXPECT_EQ(Run("--connection \"SCSI 5\""), 1);
    EXPECT_EQ(Run("--tags"), 0);
    EXPECT_THAT(m_Output, HasSubstr("Config_1 = Orvik TQ-5520 on SCSI 3"));
}

TEST_F(ScanProgram, GoesOnBehindThePagesOfTheLastScan) {
    const std::string options = "--sheets sheets --set PageSize=A4 --set XResolution=100 --set BitsPerSample=8 ";
    EXPECT_EQ(Run(options + "--set Compression=6"), 0);
    EXPECT_EQ(platform::ReadPictureFile(m_Folder / "out/page-001-front.jpg").xResolution, 100);
    remove(m_Folder / "out/page-001-front.jpg");
    EXPECT_EQ(Run(options), 0);
    EXPECT_THAT(m_Output, StartsWith("page 3 front: "));
    std::ofstream(m_Folder / "out/pages-2.tif.part"); // of a scan that was broken off
    for (int scan = 0; scan < 2; ++scan) EXPECT_EQ(Run(options + "--format tiff"), 0);
    EXPECT_THAT(m_Output, StartsWith("page 1 front: "));
    EXPECT_THAT(Files(), UnorderedElementsAre("page-002-front.jpg", "page-003-front.png", "page-004-front.png",
                                              "pages-2.tif.part", "pages-3.tif", "pages-4.tif"));
}

TEST_F(ScanProgram, PagesThatAreScannedAgainComeAsTheyAre) {
    Lay("01-front", DrawnSide().Text(50, 100));
    std::ofstream(m_Folder / "sheets/01.txt") << "79.1 126.6"; // a receipt, with an odd number of pixels
    const std::string options = " --set XResolution=150 --set TagAutoSize=1 --set ScanType=Duplex --out ";
    for (const std::string form : {"png --set SamplesPerPixel=3", "pnm --set BitsPerSample=8", "pnm"}) {
        SCOPED_TRACE(form);
        std::filesystem::remove_all(m_Folder / "out");
        EXPECT_EQ(Run("--sheets sheets --out out/1 --format " + form + options + "out/1"), 0);
        const std::string told = m_Output;
        EXPECT_EQ(Run("--sheets out/1 --format " + form + options + "out/2"), 0);
        EXPECT_EQ(m_Output, told);
        EXPECT_EQ(
            std::system(("diff -r " + (m_Folder / "out/1").string() + " " + (m_Folder / "out/2").string()).c_str()), 0);
    }
}

TEST_F(ScanProgram, NamesWhatIsLargerThanThePage) {
    // Paper that fits, on the scanner's black ground
    Lay("01-front", DrawnSide().Black(0, 0, 10, 148).Black(95, 0, 10, 148).Black(0, 115, 105, 33));
    std::ofstream(m_Folder / "sheets/01.txt") << "250 340";
    const Matcher<std::string> named =
        AllOf(Not(HasSubstr("01-front.pgm")),
              EndsWith("\nsheets/02-front.pgm: larger than the page: its edges are cut off\n"
                       "Larger than the page: 1. --set TagAutoSize=1 alone takes each sheet whole.\n"));
    const struct {
        std::string setting;
        bool isMissed; // what the page has no room for
    } cases[] = {{"PageSize=Letter", true}, {"RecognizeDirection=1", true},
                 {"TagAutoSize=1", false},  {"TagAutoSize=1 --set TagAutoSizeMedthod=1 --set BitsPerSample=8", false},
                 {"ImageWidth=700", false}, // a part that the user has chosen
                 {"YPosition=100", false},  {"'Marginmm=-0.08\"'", false}};
    for (const auto& [setting, isMissed] : cases) {
        SCOPED_TRACE(setting);
        EXPECT_EQ(Run("--sheets sheets --set XResolution=100 --set " + setting), 0);
        EXPECT_THAT(m_Output, isMissed ? named : Not(HasSubstr("arger")));
    }
}

TEST_F(ScanProgram, WritesNothingAmongTheSheets) {
    create_directory_symlink(m_Folder / "sheets", m_Folder / "link");
    for (const std::string out : {"sheets", "link/../sheets/.", "link"}) {
        EXPECT_EQ(Run("--sheets sheets --out " + out), 2) << out;
        EXPECT_EQ(m_Output, "The pages cannot go to " + out +
                                ": the sheets lie there. Choose another folder with --out\n"
                                "--help lists the options.\n");
    }
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(m_Folder / "sheets"), {}), 2);
    for (int scan = 0; scan < 2; ++scan) // folders within are not fed
        EXPECT_EQ(Run("--sheets sheets --out sheets/scanned --set PageSize=A4"), 0) << m_Output;
    EXPECT_THAT(m_Output, AllOf(StartsWith("page 3 front: "), Not(HasSubstr("page 5"))));
}

TEST_F(ScanProgram, ItsFolderIsItsOwnWhileItScans) {
    create_directory(m_Folder / "out");
    const int folder = open((m_Folder / "out").c_str(), O_RDONLY | O_CLOEXEC);
    ASSERT_EQ(flock(folder, LOCK_EX), 0);
    EXPECT_EQ(Run("--sheets sheets"), 2);
    EXPECT_THAT(m_Output, StartsWith("Another scan writes its pages to out. "));
    close(folder);
    EXPECT_EQ(Run("--sheets sheets"), 0);
}

TEST_F(ScanProgram, EndsWithAnErrorWhenPicturesWereLeftOut) {
    std::ofstream(m_Folder / "sheets/01-back.png") << "\x89PNG";
    std::ofstream(m_Folder / "sheets/02-front.pgm"); // its back does not come in its place
    std::ofstream(m_Folder / "sheets/02-back.pgm") << "P5 1 1 255 Z";
    std::ofstream(m_Folder / "sheets/03.pgm") << "P5 70 99 255 " << std::string(70 * 99, 'Z');
    std::ofstream(m_Folder / "sheets/03.heic") << "a picture in a form that cannot be read";
    EXPECT_EQ(Run("--sheets sheets"), 1);
    EXPECT_THAT(m_Output, AllOf(HasSubstr("sheets/01-back.png: sheet not scanned: the picture is damaged ("),
                                HasSubstr("sheets/02-front.pgm: sheet not scanned: the file is empty\n"),
                                HasSubstr("sheets/03.heic: not scanned: sheets/03.pgm is that side of the sheet\n"),
                                EndsWith("\nNot scanned: 3. Each is named above.\n")));
    EXPECT_THAT(Files(), ElementsAre("page-001-front.png"));
}

TEST_F(ScanProgram, KeepsThePagesWhenItIsStopped) {
    for (int sheet = 100; sheet < 400; ++sheet)
        create_symlink("01-front.pgm", m_Folder / "sheets" / (std::to_string(sheet) + ".pgm"));
    for (const int wish : {SIGINT, SIGHUP, SIGPIPE}) { // Ctrl-C, a closed terminal, a reader that has gone
        SCOPED_TRACE(strsignal(wish));
        const std::string folder = "out/" + std::to_string(wish);
        Start("--sheets sheets --set PageSize=A4 --set XResolution=100 --format tiff --out " + folder, "echo $$; exec");
        char line[200];
        const pid_t program = std::atoi(std::fgets(line, sizeof line, m_Program));
        EXPECT_THAT(std::fgets(line, sizeof line, m_Program), StartsWith("page 1 front: "));
        for (int sent = 0; sent < 2; ++sent) kill(program, wish); // as `timeout` and impatient people do
        EXPECT_EQ(Finish(), wish);
        EXPECT_THAT(m_Output, EndsWith("(-4526)\n"));
        TIFF* const tiff = TIFFOpen((m_Folder / folder / "pages.tif").c_str(), "r");
        ASSERT_NE(tiff, nullptr);
        EXPECT_EQ(TIFFNumberOfDirectories(tiff), std::ranges::count(m_Output, '\n')); // the first was read before
        TIFFClose(tiff);
    }
}

TEST_F(ScanProgram, SaysWhatIsAllowed) {
    const struct {
        const char* options;
        int status;
        const char* message;
    } cases[] = {
        {"--set Resolution=100", 1, "There is no setting \"Resolution\". Near: XResolution, YResolution"},
        {"--set PagSize=A4", 1, "There is no setting \"PagSize\". Near: PageSize."},
        {"--set TagAutoSizeMethod=1", 1, "Near: TagAutoSizeMedthod."},
        {"--set EndorserString=Re\u00E7u", 1,
         "EndorserString cannot be \"Re\u00E7u\". It is: text to print, at most 32 "},
        {"--set XResolution=101", 1,
         "XResolution cannot be \"101\" with the Orvik TQ-7730X on SCSI 3 and the other settings. Allowed: 100 dpi, "},
        {"--set Brightness=900", 1, "Allowed: Auto to 255"},
        {"--set Brightness=12.7", 1, "Brightness cannot be \"12.7\" with"},
        {"--set TwainBrightness=1/3", 1, "Allowed: 0 to 255 in steps of 1/100"},
        {"--set ScanAheadPages=few", 1, "Allowed: any number"},
        {"--set WindowCountFront=3", 1, "Allowed: 1, 2."},
        {"--set TagBlankSkip=2", 1, "Allowed: 0, 1."},
        {"--help", 0, "scan [--sheets DIR]"},
        {"--help 2>&1 >/dev/full #", 1, "Cannot write to the standard output\n"},
        {"--set YieldProc=1", 1, "There is no setting \"YieldProc\""},
        {"--format gif", 2, "The format can be png, tiff or pnm, not \"gif\""},
        {"--sheets nowhere", 2, "There is no folder nowhere"},
        {"--out \"\"", 2, "--out needs a value"},
        {"--model Unknown", 2, "There is no model \"Unknown\""},
        {"--connection \"SCSI 5\"", 1, "There is no scanner \"Orvik TQ-7730X on SCSI 5\". Found: Orvik "}};
    for (const auto& [options, status, message] : cases) {
        EXPECT_EQ(Run(options), status) << options;
        EXPECT_THAT(m_Output, HasSubstr(message)) << options;
    }
}

TEST_F(ScanProgram, ListsTheSettings) {
    EXPECT_EQ(Run("--tags"), 0);
    EXPECT_THAT(m_Output, HasSubstr("\nXResolution = 300 dpi  (100 dpi, "));
    EXPECT_THAT(m_Output, HasSubstr("\nBrightness = 128  (Auto to 255)\n"));
}

TEST_F(ScanProgram, TakesTheTextsOfARange) {
    EXPECT_EQ(Run("--set Brightness=auto --set Window=Back --tags"), 0);
    EXPECT_THAT(m_Output, HasSubstr("\nBrightness = Auto "));
    EXPECT_THAT(m_Output, HasSubstr("\nWindow = Back  (Back Window 2, Back, Both, "));
}

TEST_F(ScanProgram, AnEmptyFeederLeavesThePagesOfTheScanBefore) {
    EXPECT_EQ(Run("--sheets sheets --format tiff"), 0);
    const auto size = file_size(m_Folder / "out/pages.tif");
    EXPECT_EQ(Run("--format tiff"), 1);
    EXPECT_EQ(m_Output, "No page was found in the feeder. (-4401)\n--sheets lays a folder of pictures in it.\n");
    EXPECT_EQ(file_size(m_Folder / "out/pages.tif"), size);
}
