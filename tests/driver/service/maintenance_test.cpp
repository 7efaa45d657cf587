// The buttons for help and for the adjustment program
#include "driver/host_side/maintenance.h"
#include "driver/panel/help.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "KorClassLib/kor_file.h"
#include "platform/makers/korpanel_operator.h"
#include "platform/module_exports.h"
#include "platform/process_testing.h"
#include "tests/driver/dialogs/dialog_host.h"

using testing::ElementsAre, testing::IsEmpty;

namespace {

const std::string Folder = "C:\\Program Files\\Orvik Electronics\\TQ7730X";
constexpr char CannotExecute[] = "Could not execute scanner adjustment.";

void InstallProgram() { ASSERT_TRUE(CKorFile((Folder + "\\shading.exe").c_str()).Open()); }

int PressAdjustment(LinkedDriver& driver) {
    const FARPROC function = GetProcAddress(platform::DriverModule(), "SDKMaintenanceFunc");
    return reinterpret_cast<int (*)(SDKDriverBaseC*, HWND)>(function)(&driver.Inside(), nullptr);
}

void LetTimePass() {
    platform::Advance(500);
    platform::RunDueTimers();
}

struct UsbAdjustment : testing::Test {
    platform::Scanner* usb = nullptr;
    DialogHost host{[this] {
        usb = &platform::AddStillImageDevice();
        WritePrivateProfileStringA("TQ7730X", "Connection", "STI - 0001", "setscan.ini");
    }};
    const int timers = platform::CountTimers();

    bool HasScanner() { return host.Inside().TestUnitReady() == 0; }
    void ExpectIdle() {
        EXPECT_FALSE(host.Inside().m_bScanning);
        EXPECT_EQ(host.Get("DisableTimer"), 0);
        EXPECT_EQ(platform::CountTimers(), timers);
    }
};

} // namespace

TEST(Help, OpensThePageOfTheDialog) {
    const std::pair<const char*, DWORD> pages[] = {
        {"SETDIALOG", 101},      {"AREADIALOG", 102},         {"MOREDIALOG", 103},         {"MOREDIALOGEX", 104},
        {"FILTERDIALOG", 105},   {"FILTERDIALOGEX", 105},     {"BARCODEDIALOG", 106},      {"ADDONDIALOG", 107},
        {"EXTENDEDDIALOG", 201}, {"EXTENDEDAREADIALOG", 202}, {"EXTENDEDMOREDIALOG", 203}, {"ORIENTATIONDIALOG", 0}};
    DialogHost host;
    size_t calls = 0;
    for (const auto& [dialog, context] : pages) {
        SCOPED_TRACE(dialog);
        host.In(dialog, [&](Person& person) {
            if (context)
                person.Click("SDKHelpFunc");
            else // a dialog without a page has no such button
                SDKHelpFunc(host.Inside(), person.dialog);
        });
        ASSERT_EQ(platform::HelpCalls().size(), ++calls);
        const platform::HelpCall call = platform::HelpCalls().back();
        EXPECT_EQ(call.command, UINT(context ? HELP_CONTEXT : HELP_FINDER));
        EXPECT_EQ(call.data, context);
        EXPECT_THAT(call.file, testing::EndsWith("TQ7730X.HLP"));
    }
}

TEST(Adjustment, HoldsDialogAndPanelUntilTheProgramEnds) {
    DialogHost host([] { platform::InstallLibrary(korpanel::FileName); });
    InstallProgram();
    ASSERT_TRUE(host.Inside().CreateScanPanel(PanelPhase::Idle));
    host.In("EXTENDEDMOREDIALOG", [&](Person& person) {
        const auto expectHeld = [&](bool held) {
            for (const int button : {int(IDOK), int(IDCANCEL), AdjustmentButton})
                EXPECT_NE(person.IsEnabled(button), held) << button;
            EXPECT_EQ(host.Get("DisableTimer"), held);
            EXPECT_EQ(platform::panel::Look().Phase(), held ? PanelPhase::Adjusting : PanelPhase::Idle);
        };
        person.Click(AdjustmentButton);
        LetTimePass();
        expectHeld(true);
        EXPECT_EQ(PressAdjustment(host), PixError::Software);

        person.Open("ORIENTATIONDIALOG", [&](Person&) { // another dialog is the latest when it ends
            platform::EndProcesses(3);
            LetTimePass();
            EXPECT_EQ(GetFocus(), person.Find(AdjustmentButton));
        });
        expectHeld(false);
    });
    EXPECT_THAT(platform::CommandLines(),
                ElementsAre('"' + Folder + "\\shading.exe\" -card 0 -target 3 -lang 1033 -ignore_multiple"));
    EXPECT_EQ(platform::WorkingFolder(), Folder);
    EXPECT_THAT(BoxTexts(), IsEmpty());
}

TEST(Adjustment, EachDriverWatchesItsOwnProgram) {
    ScanningHost first;
    LinkedDriver second;
    ASSERT_EQ(second.Send(Message::StartDriver), 0);
    InstallProgram();
    ASSERT_EQ(PressAdjustment(first), 0);
    platform::EndProcesses(0);
    ASSERT_EQ(PressAdjustment(second), 0);
    LetTimePass();
    EXPECT_FALSE(first.Inside().m_bScanning);
    EXPECT_TRUE(second.Inside().m_bScanning);
}

TEST_F(UsbAdjustment, BorrowsTheScanner) {
    InstallProgram();
    ASSERT_EQ(PressAdjustment(host), 0);
    LetTimePass();
    EXPECT_FALSE(HasScanner());
    platform::EndProcesses(0);
    LetTimePass();
    ExpectIdle();
    host.SetResolution(100);
    usb->AddSheet();
    EXPECT_EQ(host.ScanAll().size(), 1u);
}

TEST_F(UsbAdjustment, KeepsTheScannerWhenNothingStarts) {
    EXPECT_EQ(StartMaintenance(host.Inside(), nullptr, {}), PixError::Software);
    EXPECT_EQ(PressAdjustment(host), PixError::Software); // not installed
    InstallProgram();
    platform::FailNextTimer();
    EXPECT_EQ(PressAdjustment(host), PixError::Software);

    EXPECT_THAT(BoxTexts(), ElementsAre("No scanner adjustment available.", CannotExecute));
    EXPECT_EQ(platform::Boxes().back().caption, "Scanner Adjustment");
    EXPECT_THAT(platform::CommandLines(), IsEmpty());
    EXPECT_TRUE(HasScanner());
    ExpectIdle();
}

TEST_F(UsbAdjustment, EndsThoughAThirdProgramHasTheScanner) {
    platform::FailLockDevice();
    EXPECT_EQ(PressAdjustment(host), PixError::Software);
    EXPECT_THAT(BoxTexts(), ElementsAre(CannotExecute));
    InstallProgram();
    ASSERT_EQ(PressAdjustment(host), 0);
    platform::EndProcesses(0);
    LetTimePass();
    ExpectIdle();
    EXPECT_FALSE(HasScanner());
    platform::FailLockDevice(false);
    EXPECT_TRUE(HasScanner());
}

TEST_F(UsbAdjustment, OutlivesTheDriver) {
    InstallProgram();
    ASSERT_EQ(PressAdjustment(host), 0);
    host.End();
    EXPECT_EQ(platform::CountTimers(), 0);
    platform::EndProcesses(0);
    LetTimePass();

    LinkedDriver next;
    ASSERT_EQ(next.Send(Message::StartDriver), 0);
    EXPECT_EQ(static_cast<SDK_DRIVERC&>(next.Inside()).TestUnitReady(), 0);
}
