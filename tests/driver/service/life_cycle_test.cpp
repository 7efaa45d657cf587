// What a driver sets up when it is made and started, and what its log tells from then to its end
#include "driver/log/driver_log.h"
#include "driver/scan/driver_timers.h"
#include "KorClassLib/shared_library.h"
#include "platform/isis.h"
#include "platform/process_testing.h"
#include "tests/driver/scanning_host.h"
#include "tests/driver/started_driver.h"
#include "tests/file_content.h"

using namespace testing;

namespace {

std::string ReadLog() { return FileContent((GetTempFolder() + "Bexa_Driver.LOG").c_str()); }

TEST(LanguageList, KeepsTheDriverInEnglishUntilItsEnd) {
    constexpr int Austrian = 0x0C07, English = 0x0409;
    // The driver's own entries for the language and for all that are German, and the entry of all drivers
    const struct {
        const char *austrian, *german, *common;
        int shown;
    } rows[] = {{nullptr, nullptr, nullptr, English},
                {nullptr, nullptr, "1", Austrian},
                {nullptr, "1", "0", Austrian},
                {"1", "0", nullptr, Austrian},
                {"0", nullptr, "1", English}};
    for (const auto& row : rows) {
        ScanningHost host([&] {
            const std::string list = GetSharedFolderPath(SharedFilesFolder) + "korlang.lst";
            WritePrivateProfileStringA("Languages", "7", "German", list.c_str());
            WritePrivateProfileStringA("TQ7730X", std::to_string(Austrian).c_str(), row.austrian, list.c_str());
            WritePrivateProfileStringA("TQ7730X", "German", row.german, list.c_str());
            WritePrivateProfileStringA("Common", "German", row.common, list.c_str());
            isis::SetLanguage(Austrian);
        });
        EXPECT_EQ(isis::GetLanguage(), row.shown) << "row " << &row - rows;
        host.End();
        EXPECT_EQ(isis::GetLanguage(), Austrian);
    }
}

using DriverTimer = StartedDriver;

TEST_F(DriverTimer, IsReplacedByTheNextAndAsksOnlyAScannerThatScans) {
    constexpr int Period = 60000;
    const auto questionsOfOnePeriod = [&] {
        scanner.ForgetCommands();
        platform::Advance(Period);
        platform::RunDueTimers();
        return std::ranges::count(scanner.Commands(), "TUR", &platform::CommandRecord::name);
    };
    const int timers = platform::CountTimers();
    StartDriverTimer(driver, Period);
    EXPECT_EQ(platform::CountTimers(), timers);
    EXPECT_EQ(questionsOfOnePeriod(), 0);
    driver.m_bScanning = true;
    EXPECT_EQ(questionsOfOnePeriod(), 1);
    StopDriverTimer(driver);
    EXPECT_EQ(questionsOfOnePeriod(), 0);
}

TEST(DriversLog, FollowsAPageThroughTheQueuesAndTheDriverToItsEnd) {
    ScanningHost host([] { WritePrivateProfileStringA("TQ7730X", "WriteLog", "1", "setscan.ini"); });
    host.Choose("XResolution=100, EndorserString=Seen");
    host.scanner.AddSheet({});
    EXPECT_THAT(host.ScanAll(), SizeIs(1));
    host.Inside().m_pPageBackImageBuffer.pPage = std::make_unique<CImageInfo>(); // nobody has fetched it
    host.End();
    SetDriverLogMode(DriverLogMode::Off);

    const std::string log = ReadLog();
    const char* const lines[] = {
        R"(m_qScan\.PutBuffer\(new SDKMsgDataC\(Size = [0-9]+\)\) : ([0-9A-F]{2} ){10}\.\.\. ([0-9A-F]{2} ){10})",
        R"(m_qScan\.GetBuffer\(-1, 00000000, 00000040\) return SDKMsgWindowDoneC)",
        R"(m_qScan\.PutBuffer\(new KorMsgPointerC\(SDKMsgTagAsciiC\([^(]+\(0x13de\), "Seen"\)\)\))",
        R"(lpForwardTags->lOcrStrPointer = 0 \(0x00000000\))",
        R"(Sdk_Kor_Define\([0-9]+\) : delete pPage 0x[0-9a-f]+)",
        R"(EndDriver\([0-9]+\) : delete m_lpregGeneral 0x[0-9a-f]+)"};
    for (const char* const line : lines)
        EXPECT_TRUE(Value(log, ContainsRegex(std::string("\\]  ") + line + "\r\n"))) << line;
}

using ImageLog = StartedDriver;

TEST_F(ImageLog, NamesTheGammaRecordOfTheSide) {
    SetDriverLogMode(DriverLogMode::OpenForEachLine);
    driver.ReverseScanType = 1;
    driver.RefreshSide();
    FilterParameter parameter;
    driver.SetupImageParameter(parameter);
    SetDriverLogMode(DriverLogMode::Off);
    const auto back = reinterpret_cast<uintptr_t>(&driver.m_GammaData.back);
    EXPECT_THAT(ReadLog(), AllOf(HasSubstr(FormatText("  pbGammaData=0x%08zx\r\n", back)),
                                 HasSubstr("  lpOcrArea=0x00000000\r\n")));
}

} // namespace
