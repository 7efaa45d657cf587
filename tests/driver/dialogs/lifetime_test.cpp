// Dialogs beside the rest of a driver's life: its start, its scans, its end, and another driver
#include "driver/tagdefs/dialogs/dialog_subclass.h"
#include "driver/tagdefs/dialogs/gamma_curve.h"
#include "sdklib/setscan_ini.h"
#include "tests/driver/dialogs/dialog_host.h"
#include <latch>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {
struct Dialogs : testing::Test {
    DialogHost host;
    Driver& d = host.Inside();
};
platform::Sheet SmallSheet() { return {.width = 3 * platform::UnitsPerInch, .length = 3 * platform::UnitsPerInch}; }
} // namespace

TEST(NewInstallation, ThePersonConfiguresTheScannerWhenTheDriverStarts) {
    platform::Reset();
    WritePrivateProfileStringA("TQ7730X", nullptr, nullptr, "setscan.ini");
    platform::AddScanner({.target = 5}, "TQ-3410");
    LinkedDriver driver;
    EXPECT_EQ(driver.Inside().DoModalDialog(nullptr, "AREADIALOG"), PixError::WrongState)
        << "there are no settings before the start";

    const auto start = [&] { return driver.Send(Message::StartDriver); };
    const auto chooseAndCancel = [](Person& person) { person.Choose("Config_1", "Orvik TQ-3410 on SCSI 5"); };
    EXPECT_EQ(Person::In(start, chooseAndCancel), PixError::NoScanner);
    EXPECT_EQ(Person::In(start,
                         [&](Person& person) {
                             EXPECT_EQ(start(), PixError::DriverBusy) << "the host's message loop starts it once more";
                             platform::AddScanner({.target = 6}, "TQ-5520");
                             EXPECT_EQ(person.Entries("Config_1").size(), 2u);
                             person.Click("Rescan");
                             person.Choose("Config_1", "Orvik TQ-5520 on SCSI 6");
                             person.Ok();
                         }),
              0);
    EXPECT_EQ(driver.GetText("ScannerID"), "Orvik TQ-5520");
    EXPECT_EQ(driver.End(), 0);
}

TEST_F(Dialogs, CancelLeavesTheConfiguredScanner) {
    platform::AddScanner({.target = 5});
    host.In(Message::ConfigureDialog, [](Person& person) { person.Choose("Config_1", "Orvik TQ-7730X on SCSI 5"); });
    EXPECT_EQ(ReadSetscanText(d, "Connection"), "SCSI 3");
    EXPECT_EQ(host.GetText("Config_1"), "Orvik TQ-7730X on SCSI 3");
}

TEST_F(Dialogs, OneThatTheModuleLacksIsAnError) {
    EXPECT_EQ(host.Send(Message::WiaDialog), PixError::Software);
    EXPECT_THAT(BoxTexts(), ElementsAre(HasSubstr("-4433")));
}

TEST_F(Dialogs, TheModelessOneIsCancelledByItsSuccessorAndWithTheWindowOfTheHost) {
    const std::string resolution = host.GetText("XResolution");
    Person first = host.OpenModeless();
    first.Choose("XResolution", "100 dpi");
    host.Set("ScanAheadMaxPages", 7);
    Person second = host.OpenModeless();
    EXPECT_FALSE(first.IsOpen());
    EXPECT_EQ(second.Text("XResolution"), resolution);
    EXPECT_EQ(host.Get("ScanAheadMaxPages"), 7) << "the host's own";
    EXPECT_EQ(host.Get("UseOldAffects"), 1);

    second.Choose("XResolution", "100 dpi");
    DestroyWindow(host.window);
    EXPECT_EQ(host.GetText("XResolution"), resolution);
    EXPECT_FALSE(d.m_OpenDialogs.IsMainDialogOpen());
    EXPECT_THAT(d.m_Controls, IsEmpty());
}

TEST_F(Dialogs, AHostMayForbidTheCloseBox) {
    d.m_HostAppInfo.bNoDialogClose = 1;
    const Person person = host.OpenModeless();
    SendMessageA(person.dialog, WM_CLOSE, 0, 0);
    EXPECT_TRUE(person.IsOpen());
    MENUITEMINFOA item{};
    EXPECT_FALSE(GetMenuItemInfoA(GetSystemMenu(person.dialog, FALSE), SC_CLOSE, FALSE, &item));
}

TEST_F(Dialogs, TheEndOfTheDriverClosesThemAllFromWithinTheInnermost) {
    for (const bool modal : {false, true}) {
        LinkedDriver driver;
        ASSERT_EQ(driver.Send(Message::StartDriver), 0);
        const auto goDeep = [&](Person& main) {
            main.Open("More...", [&](Person& more) {
                more.Open("Imprinter...", [&](Person& imprinter) {
                    EXPECT_EQ(driver.End(), 0);
                    EXPECT_FALSE(imprinter.IsOpen() || more.IsOpen() || main.IsOpen());
                });
            });
        };
        if (modal) {
            EXPECT_EQ(Person::In([&] { return driver.Send(Message::SetDialog); }, goDeep), PixError::Cancelled);
        } else {
            driver.Send(Message::ExtendedDialog);
            Person main(driver.Inside().m_hDialog);
            goDeep(main);
        }
    }
    EXPECT_THAT(BoxTexts(), IsEmpty());
    WNDCLASSA type;
    EXPECT_FALSE(GetClassInfoA(nullptr, "SDKComboBox", &type)) << "no driver that had a dialog is left";
}

TEST_F(Dialogs, ThoseOfTwoDriversDoNotMeet) {
    LinkedDriver other;
    ASSERT_EQ(other.Send(Message::StartDriver), 0);
    other.Send(Message::ExtendedDialog, 0, reinterpret_cast<void*>(DialogFlag::BiLevelOnly));
    Person atOther(other.Inside().m_hDialog), atFirst = host.OpenModeless();
    atFirst.Choose("ModeEx", "24-bit Color");
    atOther.Slide("BrightnessEx", 9);
    atOther.Ok();
    EXPECT_EQ(other.Get("Brightness"), 10);
    EXPECT_EQ(other.Get("SamplesPerPixel"), 1);
    EXPECT_EQ(host.Get("Brightness"), 128);

    other.Send(Message::ExtendedDialog);
    EXPECT_EQ(other.End(), 0);
    atFirst.Open("About...", &Person::Ok); // its controls are still known to the system
    atFirst.Ok();
    EXPECT_EQ(host.Get("SamplesPerPixel"), 3);
}

TEST_F(Dialogs, ARunningScanDoesNotSeeThem) {
    host.Choose("SamplesPerPixel=3, XResolution=100, ImageWidth=96, ImageLength=96, ScanAhead=1, DisableTags=3");
    host.scanner.AddSheets({SmallSheet(), SmallSheet()});
    std::latch dialogsAreOpen(1);
    std::atomic<int> sheets = 0;
    host.scanner.BeforeCommand([&](const std::string& command) {
        if (command != "SCAN" || ++sheets != 2) return;
        dialogsAreOpen.wait();
        EXPECT_TRUE(d.XResolution.IsEnabled());
        EXPECT_TRUE(d.TagBlankSkip.IsEnabled());
    });
    ASSERT_EQ(host.ScanPage(), 0);

    const auto inInner = [&](Person&) {
        EXPECT_FALSE(d.XResolution.IsEnabled() || d.TagBlankSkip.IsEnabled());
        EXPECT_TRUE(d.BlankSkipCompatible.IsEnabled());
        dialogsAreOpen.count_down();
        EXPECT_EQ(host.ScanPage(), 0);
    };
    const auto inOuter = [&](Person&) { host.In("EXTENDEDAREADIALOG", inInner, DialogFlag::BiLevelOnly); };
    host.In(Message::AreaDialog, inOuter, DialogFlag::BiLevelOnly);
    host.End();
    EXPECT_EQ(host.page.Tag("SamplesPerPixel"), 3);
    EXPECT_EQ(host.page.data.size(), 96u * 96 * 3);
}

TEST_F(Dialogs, NoOtherScannerIsChosenWhileOneScans) {
    platform::AddScanner({.target = 5});
    host.Choose("XResolution=100, ScanAhead=1");
    host.scanner.AddSheets({SmallSheet(), SmallSheet(), SmallSheet()});
    std::latch isRefused(1);
    std::atomic<int> blocks = 0; // two a sheet
    host.scanner.BeforeCommand([&](const std::string& command) {
        if (command == "IMAGE" && ++blocks == 3) isRefused.wait();
    });
    const auto scanAndChoose = [&](Person& person) {
        EXPECT_EQ(host.ScanPage(), 0);
        person.Choose("Config_1", "Orvik TQ-7730X on SCSI 5");
        person.Ok();
    };
    EXPECT_EQ(host.In(Message::ConfigureDialog, scanAndChoose), PixError::DriverBusy);
    EXPECT_EQ(ReadSetscanText(d, "Connection"), "SCSI 3");
    EXPECT_EQ(host.Send(Message::ConfigureDialog), PixError::DriverBusy);
    isRefused.count_down();
    EXPECT_EQ(host.ScanAll().size(), 2u);
}

TEST_F(Dialogs, AScanFromWithinOneKeepsItsLimits) {
    host.Choose("SamplesPerPixel=3, XResolution=100");
    host.scanner.AddSheet(SmallSheet());
    host.In(
        Message::AreaDialog, [&](Person&) { EXPECT_EQ(host.ScanPage(), 0); }, DialogFlag::BiLevelOnly);
    EXPECT_EQ(host.page.Tag("SamplesPerPixel") * host.page.Tag("BitsPerSample"), 1);
}

TEST_F(Dialogs, ATwainHostClosesTheOnesThatAreInItsWay) {
    host.BecomeTwainHost();
    Person main = host.OpenModeless();
    main.Open("Area...", [&](Person& area) {
        host.In(Message::AboutDialog, [&](Person& about) {
            ModuleRecord stack{};
            host.Send(Message::NewStack, 0, &stack); // for a preview
            EXPECT_FALSE(about.IsOpen());
        });
        host.Send(Message::ScanAheadClear);
        EXPECT_FALSE(area.IsOpen());
    });
    EXPECT_TRUE(main.IsOpen());
}

TEST_F(Dialogs, TheStartSquaresThePlaceOfACurveAndASlotIsFreeWithItsWindow) {
    for (int i = 0; i < 2 * OpenDialogRegistry::GetCount(); ++i) {
        const HWND dialog = platform::AddWindow(nullptr, 0);
        const HWND curve = platform::AddWindow(dialog, GammaCurveControl, "", {0, 0, 130, 103});
        d.m_OpenDialogs.OnDialogStart(dialog, DialogId::None);
        RECT area{};
        GetClientRect(curve, &area);
        EXPECT_EQ(std::pair(area.right, area.bottom), std::pair(102, 102));
        EXPECT_EQ(host.CountRegistered(), 1);
        DestroyWindow(dialog);
    }
}
