// The scanner in use, where its paper comes from, and the form of its images
#include "KorClassLib/scoped_value.h"
#include "platform/scanner_testing.h"
#include "sdklib/setscan_ini.h"
#include "tests/driver/settings_fixture.h"

using testing::ElementsAre;
using DeviceSettingsTest = SettingsTest;

namespace {

std::vector<std::string> Entries(TextTag& tag) {
    std::vector<std::string> entries;
    const Choice choice = tag.GetChoice();
    for (int i = 0; i < choice.GetCount(); ++i) entries.push_back(choice.GetAscii(i));
    return entries;
}

TEST_F(DeviceSettingsTest, TheModeHoldsTheFormOfTheImage) {
    d.Dither = "Error Diffusion";
    d.Mode = 0x308;
    EXPECT_EQ(d.Mode.GetValueAscii(0), "24-bit Color");
    EXPECT_EQ(+d.SamplesPerPixel, 3);
    EXPECT_EQ(+d.PhotoMetric, 2);
    EXPECT_EQ(d.Dither.GetAscii(), "None");
    d.Compression = 6;
    EXPECT_EQ(+d.Compression, 6);
    d.Mode = 0x101;
    EXPECT_EQ(+d.Compression, 1);
    EXPECT_EQ(d.Dither.GetAscii(), "Error Diffusion");

    d.ModeLimit = 0x80; // no grey
    std::vector<std::string> modes;
    for (int i = 0; i < d.Mode.GetChoice().GetCount(); ++i) modes.push_back(d.Mode.GetChoiceAscii(i));
    EXPECT_THAT(modes, ElementsAre("Black and White", "24-bit Color"));
    EXPECT_EQ(d.BitsPerSample.GetChoice().GetCount(), 1);
}

TEST_F(DeviceSettingsTest, TheScanTypeStandsForPlaceAndSides) {
    d.ScanType = 4;
    EXPECT_EQ(+d.DocumentPlace, 2);
    EXPECT_EQ(+d.ScanningSide, 1);
    d.ScanType = 5; // no scanner here begins with the back
    EXPECT_EQ(+d.ScanType, 4);
    d.ScanType = 3;
    EXPECT_EQ(+d.ScanningSide, 0);
    EXPECT_EQ(host.SendNumber(Message::SetLong, IdOf("ScanType") | 1 << 16, 4),
              PixError::Parameter); // it has one value
    EXPECT_EQ(+d.ScanType, 3);
    d.m_bScanTypeLocked = true;
    d.ScanType = 4;
    EXPECT_EQ(+d.ScanType, 3);
    d.ScanType.SetDefault(); // the host chooses anew
    d.ScanType = 4;
    EXPECT_EQ(+d.ScanType, 4);
}

TEST_F(DeviceSettingsTest, TheEndOfScanningAheadStopsOnlyAScanThatTheHostStillReads) {
    const ScopedValue ahead(d.m_bScanAheadActive, true);
    d.m_bScanning = true; // after the end, too, until the scan's thread is gone
    for (const auto& [state, stops] : {std::pair(d.ScanStart, true), std::pair(d.ScanIdle, false)}) {
        d.m_ScanState = state;
        d.m_bEndsScanAhead = false;
        d.ScanAhead = 0;
        EXPECT_EQ(d.m_bEndsScanAhead, stops) << state;
    }
    d.m_bScanning = false;
}

TEST_F(DeviceSettingsTest, ATwainHostThatScansPageByPageUsesTheFeeder) {
    d.ScanType = 4;
    EXPECT_EQ(d.TwainScanMode.GetChoice().GetCount(), 1);
    d.m_bTwainHost = true;
    d.TagBlankSkip = 1;
    EXPECT_EQ(host.SendNumber(Message::SetLong, IdOf("TwainScanMode") | 1 << 16, 1), PixError::Parameter);
    EXPECT_EQ(+d.TagBlankSkip, 1);
    d.TwainScanMode = 1;
    EXPECT_EQ(+d.TagBlankSkip, 0);
    d.ScanType = 0;
    EXPECT_EQ(+d.ScanType, 3);
    EXPECT_EQ(d.ScanType.GetChoice().GetCount(), 1);
    d.TwainScanMode = 7; // is not offered: it reads 0
    EXPECT_EQ(+d.ScanType, 4);
}

TEST_F(DeviceSettingsTest, ListsTheScannersThatAnswer) {
    platform::AddScanner({.target = 5}, "TQ-3410");
    EXPECT_EQ(d.Config_1.GetChoice().kind, ChoiceKind::Any); // its own connection is enough
    d.Rescan = 1;
    EXPECT_EQ(+d.Rescan, 0);
    EXPECT_THAT(Entries(d.Config_1), ElementsAre("Orvik TQ-7730X on SCSI 3"));

    d.ScannerID = "";
    d.Rescan = 1;
    EXPECT_THAT(Entries(d.Config_1), ElementsAre("Orvik TQ-7730X on SCSI 3", "Orvik TQ-3410 on SCSI 5"));
    EXPECT_EQ(d.m_nModelStringId, 150);
    EXPECT_EQ(dynamic_cast<DriverDevice&>(d.GetDevice()).GetTargetId(), 3);

    platform::RemoveScanner({.target = 3});
    platform::RemoveScanner({.target = 5});
    EXPECT_THAT(Entries(d.Config_1).size(), 2); // until the next search
    d.Rescan = 1;
    EXPECT_THAT(Entries(d.Config_1), ElementsAre("No Devices Found"));
}

TEST_F(DeviceSettingsTest, ALookForScannersKeepsTheOneThatWasChosenSince) {
    platform::AddScanner({.target = 5}, "TQ-3410");
    d.ScannerID = "";
    platform::UseDialog([&](HWND dialog) {
        d.Config_1 = "Orvik TQ-3410 on SCSI 5";
        SendMessageA(dialog, WM_COMMAND, IDOK, 0);
    });
    EXPECT_EQ(host.Send(Message::ConfigureDialog), 0);
    d.Rescan = 1;
    EXPECT_EQ(d.Config_1.GetChoice().GetCount(), 2);
    EXPECT_EQ(dynamic_cast<DriverDevice&>(d.GetDevice()).GetTargetId(), 5);
}

TEST_F(DeviceSettingsTest, AScannerThatDoesNotAnswerHasNoName) {
    platform::TheScanner().SetFault({"INQ", platform::NotReady});
    EXPECT_EQ(d.ScannerProductInfo.GetAscii(), "");
    EXPECT_EQ(d.ScannerProductInfo.GetAscii().substr(0, 5), "ORVIK");
}

TEST_F(DeviceSettingsTest, KeepsTheChosenScanner) {
    const struct {
        const char *text, *model, *connection;
    } cases[] = {{"Orvik TQ-3410 on SCSI 5", "Orvik TQ-3410", "SCSI 5"},
                 {"Scanner on desk on SCSI 1-2", "Scanner on desk", "SCSI 1-2"},
                 {"Nowhere on ", "Scanner on desk", "SCSI 1-2"},
                 {"on", "Scanner on desk", "SCSI 1-2"}};
    for (const auto& [text, model, connection] : cases) {
        d.Config_1 = text;
        EXPECT_EQ(ReadSetscanText(d, "Model"), model);
        EXPECT_EQ(ReadSetscanText(d, "Connection"), connection);
    }
}

} // namespace
