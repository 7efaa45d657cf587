// The settings on the panel, and what the operator's changes do
#include "driver/panel/scan_panel.h"
#include "platform/makers/korchkap.h"
#include "tests/driver/panel/panel_host.h"

using testing::Contains, testing::Pair;

namespace {

panel::Control Shown(PanelControl control) { return panel::Look().controls[control]; }

TEST(PanelSettings, PanelIsMadeForTheScannerWithAllItsControls) {
    PanelHost host([] { platform::AddTranslation("Dots per inch", "Punkte"); });
    const panel::View view = panel::Look();
    EXPECT_EQ(view.name, "TQ7730X.DLG");
    EXPECT_EQ(view.flags, 26u);
    EXPECT_EQ(std::u16string(view.scanner.name), u"TQ7730X");
    EXPECT_EQ(view.scanner.model, 150);
    EXPECT_EQ(view.scanner.target, 3);
    EXPECT_EQ(view.controls.size(), 12u);
    EXPECT_EQ(Shown(PanelControl::Resolution).label, "Punkte");
    EXPECT_THAT(Shown(PanelControl::Resolution).choices, Contains(Pair("300 dpi", 300)));
    EXPECT_THAT(Shown(PanelControl::ScanSide).choices, Contains(Pair("Duplex", 2)));
    EXPECT_EQ(Shown(PanelControl::PageSize).text, host.GetText("PageSize"));
    const panel::Control brightness = Shown(PanelControl::BrightnessSlider);
    EXPECT_EQ(std::tuple(brightness.minimum, brightness.value, brightness.maximum), std::tuple(1, 128, 255));

    // With this family the panel changes nothing outside a prescan.
    EXPECT_EQ(panel::Change(PanelControl::BrightnessSlider, 30), 0);
    EXPECT_EQ(host.Get("Brightness"), 128);
}

TEST(PanelSettings, ControlsFollowTheHost) {
    SettingsPanelHost host;
    host.Set("Brightness", 77);
    host.SetResolution(200);
    EXPECT_EQ(Shown(PanelControl::BrightnessNumber).text, "77");
    EXPECT_EQ(Shown(PanelControl::Resolution).value, 200);

    host.Set("WindowCountFront", 2);
    host.Set("Window", 2);
    host.SetResolution(300);
    EXPECT_EQ(Shown(PanelControl::Resolution).value, 200); // it shows the first window
    host.Set("Window", 0);

    host.Inside().m_bPanelBrightness = false; // a model that shows the level itself
    host.Set("Brightness", -3);
    EXPECT_EQ(Shown(PanelControl::BrightnessNumber).text, "Auto");
    EXPECT_FALSE(Shown(PanelControl::BrightnessNumber).isEnabled);
    EXPECT_FALSE(Shown(PanelControl::BrightnessSlider).isEnabled);
    EXPECT_EQ(Shown(PanelControl::BrightnessSlider).value, 77);
    EXPECT_EQ(Shown(PanelControl::BrightnessAuto).value, 1);
    EXPECT_EQ(Shown(PanelControl::BrightnessManual).value, 0);
}

TEST(PanelSettings, EachControlSetsItsSetting) {
    const struct {
        PanelControl control;
        int value;
        const char *setting, *text;
    } cases[] = {{PanelControl::BrightnessSlider, 30, "Brightness", "30"},
                 {PanelControl::BrightnessAuto, 1, "Brightness", "Auto"},
                 {PanelControl::BrightnessAuto, 0, "Brightness", "30"},
                 {PanelControl::BrightnessManual, 0, "Brightness", "Auto"},
                 {PanelControl::ContrastNumber, 6, "Contrast", "6"},
                 {PanelControl::ScanSide, 2, "ScanType", "Duplex"},
                 {PanelControl::Resolution, 400, "XResolution", "400 dpi"},
                 {PanelControl::Prescan, 1, "TagPreScan", "1"}};
    SettingsPanelHost host;
    for (const auto& [control, value, setting, text] : cases) {
        EXPECT_EQ(panel::Change(control, value), 0) << setting;
        EXPECT_EQ(host.GetText(setting), text);
    }
}

TEST(PanelSettings, PageSizeIsChosenInTheUsersLanguage) {
    PanelHost host([] { platform::AddTranslation("A5 - 148 x 210 mm", "Klein"); });
    host.Inside().m_dwPanelFlags = 0;
    EXPECT_EQ(panel::Choose(PanelControl::PageSize, "Klein"), 0);
    EXPECT_EQ(host.Get("ImageLength"), 826);
}

TEST(PanelSettings, ChangeDuringAWaitCountsFromTheNextPage) {
    for (const bool scanAhead : {false, true}) {
        SettingsPanelHost host;
        host.Set("ManualFeedEx", PanelFeeding);
        host.Set("ScanAhead", scanAhead);
        host.Set("ScanAheadMaxPages", 0);
        host.scanner.AddSheet();
        host.Operate({{1, [&] {
                           EXPECT_EQ(host.BrightnessAtScanner(), 128);
                           EXPECT_EQ(panel::Change(PanelControl::Resolution, 300), panel::ControlIsOff);
                           EXPECT_EQ(panel::Change(PanelControl::BrightnessSlider, 200), 0);
                           host.scanner.AddSheet();
                           panel::Press(PanelStart);
                       }}});
        EXPECT_EQ(host.ScanAll().size(), 2u);
        EXPECT_EQ(host.BrightnessAtScanner(), 200) << scanAhead;
        EXPECT_EQ(host.Get("Brightness"), 200) << scanAhead;
    }
}

TEST(PanelSettings, RestoreTakesBackWhatChangedSinceTheSave) {
    SettingsPanelHost host;
    host.Set("Brightness", 90);
    EXPECT_EQ(panel::Send(PanelCommand::SaveSettings), 0);
    panel::Change(PanelControl::BrightnessSlider, 10);
    EXPECT_EQ(panel::Send(PanelCommand::RestoreSettings, 0), 0);
    EXPECT_EQ(host.Get("Brightness"), 10);
    EXPECT_EQ(panel::Send(PanelCommand::RestoreSettings, 1), 0);
    EXPECT_EQ(host.Get("Brightness"), 90);
    EXPECT_EQ(Shown(PanelControl::BrightnessSlider).value, 90);
}

TEST(PanelSettings, ReadingBackGoesOnBehindGapsAndRefusedValues) {
    static int step;
    step = 0;
    PanelHost host([] {
        const auto notify = +[](void*, PanelNotice notice, WPARAM, LPARAM l) {
            if (notice != PanelNotice::NextChange) return 0;
            auto& change = *reinterpret_cast<PanelControlInfo*>(l);
            switch (step++) {
            case 0: return PanelNoChangeHere;
            case 1: return change.control = PanelControl::PageSize, 0; // without a text
            case 2: return change = {.control = PanelControl::ContrastSlider, .value = 2}, 0;
            default: return PanelNoMoreChanges;
            }
        };
        platform::ReplaceExport(korpanel::FileName, "NotifyPanel", platform::Export(notify));
    });
    host.Inside().m_dwPanelFlags = 0;
    EXPECT_EQ(host.Inside().m_pKorPanel->ReceiveAll(), 0);
    EXPECT_EQ(host.Get("Contrast"), 2);
}

TEST(PanelWindow, ComesBackAsItWasLeftAndAwayFromTheMouse) {
    for (const bool wasVisible : {false, true}) {
        PanelHost host([] { platform::DescribeHost({.bPanelAsTwain = 1}); });
        if (wasVisible) host.Inside().ShowScanPanel(SW_SHOWNA, false);
        host.Inside().DestroyScanPanel(); // as the main dialog does when it closes
        host.Inside().CreateScanPanel();
        EXPECT_THAT(panel::Look().notices, Contains(PanelNotice::Closing));
        RECT area{};
        ASSERT_TRUE(GetWindowRect(panel::Look().window, &area));
        EXPECT_EQ(bool(IsWindowVisible(panel::Look().window)), wasVisible);
        EXPECT_EQ(area.top, wasVisible ? 64 : 40);
    }
    const RECT window{500, 500, 700, 600};
    EXPECT_EQ(TopAwayFromCursor(window, {440, 650}, 768), 650 - 64 - 100);
    EXPECT_EQ(TopAwayFromCursor(window, {430, 650}, 768), 500);
}

} // namespace
