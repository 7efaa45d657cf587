// Small libraries that a machine may have: the helper, the texts of hardware errors, and the panel's log
#include "driver/helper_library.h"
#include "platform/makers/kordrvrerr.h"
#include "platform/makers/korpanel.h"
#include "platform/makers/korpanel_operator.h"
#include "platform/makers/tarnix.h"
#include "tests/driver/scanning_host.h"

namespace {
void InstallHelper(const char* exceptionHandler) {
    platform::InstallLibrary(tarnix::FileName);
    WritePrivateProfileStringA("Options", "ExceptionHandler", exceptionHandler, "setscan.ini");
}
} // namespace

TEST(Helper, IsLoadedOnlyWhenAskedForAndAble) {
    for (const auto& [option, isAble] : {std::pair{"0", true}, {"1", false}, {"1", true}}) {
        ScanningHost host([&] {
            InstallHelper(option);
            if (!isAble) platform::RemoveExport(tarnix::FileName, tarnix::TxSetExceptionHandler.name);
        });
        const bool isUsed = *option == '1' && isAble;
        EXPECT_EQ(platform::HasExceptionHandler(), isUsed);
        EXPECT_EQ(GetModuleHandleA(tarnix::FileName) != nullptr, isUsed);
    }
}

TEST(Helper, MayLetTwoProgramsShareAScanner) {
    const FreshMachine machine([] { InstallHelper("1"); });
    const HANDLE otherProgram = CreateMutexA(nullptr, FALSE, "KOR_MUTEX_TQ7730X-Orvik TQ-7730X");
    EXPECT_EQ(LinkedDriver().Send(Message::StartDriver), PixError::DriverBusy);
    platform::AllowMultiStart();
    EXPECT_EQ(LinkedDriver().Send(Message::StartDriver), 0);
    CloseHandle(otherProgram);
}

TEST(Helper, MayLetADriverStartAgainWhichForgetsTheSheetThatWasLoaded) {
    ScanningHost host([] {
        InstallHelper("1");
        platform::AllowMultiStart();
    });
    host.scanner.AddSheet();
    ASSERT_EQ(host.AskForPaper(), ScanningHost::Paper);
    host.Start();
    host.Choose("ScanType=Duplex");
    EXPECT_EQ(host.GetText("ScanType"), "Duplex");
}

TEST(ErrorTexts, TheHostGetsThoseThatTheLibraryKnows) {
    ScanningHost host([] {
        platform::DescribeError("TQ7730X", PixError::Hardware, 0x1A, "The lamp is dark.");
        platform::AddTranslation("The lamp is dark.", "Die Lampe ist dunkel.");
    });
    for (const auto& [code, expected] :
         {std::pair{0x1A, "Die Lampe ist dunkel."}, {0x1B, "Scanner hardware problem: 01B"}}) {
        host.scanner.SetHardwareError(code);
        host.scanner.SetFault({"TUR", {4, 0x80, 0x03}});
        ASSERT_EQ(host.Inside().TestUnitReady(), PixError::Hardware);
        char text[128] = "";
        host.Send(Message::ErrorText, PixError::Hardware, text);
        EXPECT_STREQ(text, expected);
        EXPECT_EQ(GetModuleHandleA(kordrvrerr::FileName), nullptr);
    }
}

TEST(PanelLog, TellsItsFileAndSizeAndTakesMemoryOnceItIsOn) {
    const FreshMachine machine;
    EXPECT_EQ(KorPanelLog().GetLogFile(), "");
    EXPECT_EQ(KorPanelLog().GetLogMaxSize(), -1);

    platform::InstallLibrary(korpanel::FileName);
    const std::string program = std::string(program_invocation_short_name) + ".exe";
    KorPanelLog log;
    EXPECT_EQ(log.GetLogFile(), program);
    EXPECT_EQ(log.GetLogMaxSize(), 512 * 1024);
    const unsigned char bytes[] = {'a', 'b'};
    log.WriteMemoryLog(bytes);
    log.Enable();
    log.WriteMemoryLog(bytes);
    EXPECT_EQ(platform::panel::Log(), (std::vector<std::string>{program, "", "ab"}));
}
