#include "driver/FilterProcess/filter_context.h"
#include "driver/FilterProcess/filter_parameter.h"
#include "driver/FilterProcess/image_helpers.h"
#include "driver/FilterProcess/steps/jpeg_page.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/throw_error.h"
#include "platform/testing.h"
#include "sdklib/text_helpers.h"
#include <fstream>
#include <gmock/gmock.h>
#include <sstream>
#include <thread>

using namespace testing;

namespace {

class DriverLog : public Test {
protected:
    DriverLog() { platform::Reset(); }
    ~DriverLog() override {
        SetDriverLogMode(DriverLogMode::Off);
        SetImageDumps(false);
    }
    static std::filesystem::path TempFile(const std::string& name) {
        char folder[MAX_PATH];
        GetTempPathA(sizeof folder, folder);
        return platform::HostPath(folder + name);
    }
    static std::string Read(const std::filesystem::path& path) {
        std::ostringstream text;
        text << std::ifstream(path, std::ios::binary).rdbuf();
        return text.str();
    }
    static std::string ReadLog(const std::string& number = {}) {
        return Read(TempFile("Bexa_Driver" + number + ".LOG"));
    }
    static void WriteLines(int count) {
        for (int i = 0; i < count; ++i) WriteDriverLog("line");
    }
};

TEST_F(DriverLog, NamesTimeAndThread) {
    WriteDriverLog("lost");
    EXPECT_FALSE(exists(TempFile("Bexa_Driver.LOG")));

    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    WriteDriverLogF("page %d", 7);
    SetThreadLogName("SCAN    ");
    WriteDriverLog("");
    WriteDriverLogF("%s", std::string(2000, 'y').c_str()); // cut
    ClearThreadLogName();
    const std::string stamp = "[0-9]{4}/[0-9]{2}/[0-9]{2} [0-9]{2}:[0-9]{2}:[0-9]{2}\\.[0-9]{3}  \\[";
    EXPECT_THAT(ReadLog(), MatchesRegex(stamp + "unknown :[0-9a-f]{8}\\]  page 7\r\n\r\n" + stamp +
                                        "SCAN    :[0-9a-f]{8}\\]  y{1023}\r\n"));
}

TEST_F(DriverLog, KeepsOldLogsWhenItGrows) {
    std::ofstream(TempFile("Bexa_Driver.LOG")) << std::string(600'000, 'a');
    std::ofstream(TempFile("Bexa_Driver0.LOG")) << "second";
    std::ofstream(TempFile("Bexa_Driver10.LOG")) << "eleventh";
    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    WriteLines(101); // one of them looks at the size
    EXPECT_THAT(ReadLog("0"), StartsWith("aaa"));
    EXPECT_EQ(ReadLog("1"), "second");
    EXPECT_FALSE(exists(TempFile("Bexa_Driver10.LOG")));
    EXPECT_LT(ReadLog().size(), 10'000u);

    WriteLines(101); // small: left alone
    EXPECT_THAT(ReadLog("0"), StartsWith("aaa"));
}

TEST_F(DriverLog, TracesErrorsOfTheDriver) {
    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    EXPECT_THROW(ThrowError(PixError::ScannerParameter), int);
    EXPECT_THAT(ReadLog(), IsEmpty()) << "thrown elsewhere";
    EXPECT_THROW(CreateImageInfo({}, 8, 0, 0, 1, 1, 1), int);
    EXPECT_THAT(ReadLog(), ContainsRegex("image_helpers.cpp\\([0-9]+\\) : throw -4433"));
}

TEST_F(DriverLog, TellsOfAPageWithoutRoomInOnePiece) {
    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    SDKMsgDataListC page;
    page.PutBufferData(std::make_unique<SDKMsgDataC>(4));
    FilterParameter parameter;
    FilterContext context;
    platform::FailAllocation(1);
    EXPECT_ANY_THROW(JpegDataToImage(page, parameter, context));
    EXPECT_THAT(ReadLog(), HasSubstr("korutl.cpp(201) : PIX_ERR_NOMEM"));
}

TEST_F(DriverLog, HardwareProblemsGoToALogOfTheUser) {
    WriteUserLogF("TQ7730X", "Scanner hardware problem: %03X", 0x1A);
    bool found = false;
    for (const auto& file : std::filesystem::recursive_directory_iterator(platform::HostPath("C:\\")))
        if (file.path().filename() == "TQ7730X.LOG") {
            found = true;
            EXPECT_EQ(file.path().parent_path().filename(), "Driver");
            EXPECT_THAT(Read(file.path()), EndsWith("  Scanner hardware problem: 01A\r\n"));
        }
    EXPECT_TRUE(found);
}

TEST_F(DriverLog, DumpsEachImageIntoItsOwnFile) {
    const unsigned char bytes[] = {1, 2, 3};
    WriteBinaryImage(bytes, true, false);
    SetImageDumps(true);
    WriteBinaryImage(bytes, false, false);
    std::thread([&] { WriteBinaryImage(bytes, false, false); }).join(); // another scan, which ends early
    WriteBinaryImage(bytes, true, false);
    WriteBinaryImage(bytes, true, true);
    std::vector<std::string> files;
    for (const auto& file : std::filesystem::directory_iterator(TempFile("")))
        if (file.path().filename().string().starts_with("Img"))
            files.push_back(file.path().extension().string() + Read(file.path()));
    EXPECT_THAT(files, UnorderedElementsAre(".tmp\1\2\3\1\2\3", ".tmp\1\2\3", StartsWith(".jpg\1\2\3")));
}

TEST(TextHelpers, DecimalSeparatorAndBlanks) {
    platform::Reset();
    platform::SetDecimalSeparator(',');
    std::string number = "8.5.1";
    EXPECT_TRUE(ToLocaleDecimal(number));
    EXPECT_EQ(number, "8,5.1");
    EXPECT_TRUE(FromLocaleDecimal(number));
    EXPECT_EQ(number, "8.5.1");

    for (const auto& [typed, left, right] :
         {std::array{" \ta b \r\n", "a b \r\n", " \ta b"}, {" \t ", "", ""}, {"", "", ""}}) {
        std::string text = typed;
        TrimLeftSpaces(text);
        EXPECT_EQ(text, left);
        text = typed;
        TrimRightSpaces(text);
        EXPECT_EQ(text, right);
    }
    EXPECT_TRUE(FileExists("C:\\Windows\\setscan.ini"));
    EXPECT_FALSE(FileExists("C:\\Windows\\missing.ini"));
}

} // namespace
