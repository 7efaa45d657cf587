// Settings that depend on each other, in a driver that its host has started
#include "KorClassLib/registry_key.h"
#include "platform/scanner_testing.h"
#include "tests/driver/settings_fixture.h"
#include "tests/thrown_code.h"

using testing::ElementsAre;

namespace {

TEST_F(SettingsTest, BrightnessFoldsSwitchAndLevel) {
    const Choice choice = d.Brightness.GetChoice();
    EXPECT_EQ(choice.minimum, -3);
    EXPECT_EQ(choice.maximum, 255);
    EXPECT_EQ(choice.defaultValue, 128);

    d.Brightness = -4;
    EXPECT_EQ(+d.BrightnessAuto, 1);
    EXPECT_EQ(+d.Brightness, -3);
    EXPECT_EQ(d.Brightness.GetValueAscii(0), "Auto");
    EXPECT_FALSE(d.BrightnessManual.IsEnabled());

    for (const auto& [set, read] : {std::pair(150, 150), {-2, 160}, {-1, 128}, {0, 96}, {300, 255}}) {
        d.Brightness = set;
        EXPECT_EQ(+d.BrightnessManual, read) << set;
        EXPECT_EQ(+d.Brightness, read) << set;
    }
    SetImage(1, 8);
    EXPECT_FALSE(d.BrightnessAuto.IsEnabled());
    d.Brightness = -3;
    EXPECT_EQ(+d.Brightness, 255);
    d.Brightness = -4;
    EXPECT_EQ(+d.Brightness, 160) << "the nearest that is offered is -2";
    d.Contrast = -1;
    EXPECT_EQ(+d.Contrast, +d.Contrast.GetChoice().GetLong(Choice::First));
}

TEST_F(SettingsTest, BackOfTheSheetMayHaveItsOwnBrightness) {
    d.Brightness = 100;
    d.BrightnessBackEnabled = 1;
    {
        Selected back(d.Window, -1);
        d.BrightnessManual = 200;
    }
    EXPECT_EQ(+d.BrightnessManualBack, 200);
    EXPECT_EQ(+d.BrightnessManualFront, 100);
    EXPECT_EQ(InWindow(d.Brightness, -1), 200);
    EXPECT_EQ(InWindow(d.Brightness, 1), 100);
    d.BrightnessBackEnabled = 0;
    EXPECT_EQ(InWindow(d.Brightness, 1), 100);
}

TEST_F(SettingsTest, ContrastIsAutomaticWhereNoLevelCanBeSet) {
    d.Contrast = 6;
    EXPECT_EQ(+d.Contrast, 6);
    EXPECT_EQ(+d.ContrastManualUser, 6);
    EXPECT_THAT(Offered(d.Contrast), ElementsAre(1, 2, 3, 4, 5, 6, 7));
    const std::pair<LongTag*, const char*> obstacles[] = {{&d.Gamma, "gamma"}, {&d.FilterTextEnhanced, "text"}};
    for (const auto& [obstacle, name] : obstacles) {
        *obstacle = 1;
        EXPECT_EQ(+d.Contrast, 0) << name;
        EXPECT_EQ(d.Contrast.GetValueAscii(0), "Auto") << name;
        *obstacle = 0;
        EXPECT_EQ(+d.Contrast, 6) << name;
    }
    d.Dither.SetAscii("Error Diffusion");
    EXPECT_THAT(Offered(d.Contrast), ElementsAre(0));
}

TEST_F(SettingsTest, GammaChannelsAreTablesOrFactors) {
    EXPECT_EQ(d.GammaGrayFront.GetLength(), 256);
    EXPECT_EQ(d.GammaGrayFront.GetLong(200), 200);
    d.Gamma = 1;
    EXPECT_THAT(Offered(d.GammaColor), ElementsAre(1, 2, 3, 4, 129, 130, 131, 132));
    EXPECT_EQ(d.GammaColor.GetChoiceAscii(0), "Front - Gray");
    EXPECT_EQ(d.GammaColor.GetChoiceAscii(7), "Back - Blue");

    d.GammaColor = 130;
    d.GammaFactor = 2;
    EXPECT_EQ(d.GammaFactorRedBack.GetRational(0), 2);
    EXPECT_EQ(d.GammaFactorRedFront.GetRational(0), 1);
    for (const auto& [input, output] : {std::pair(0, 0), {1, 16}, {64, 128}, {255, 255}})
        EXPECT_EQ(d.GammaRedBack.GetLong(input), output) << input;
    d.GammaFactor = {1, 2};
    EXPECT_EQ(d.GammaRedBack.GetLong(15), 0);
    EXPECT_EQ(d.GammaRedBack.GetLong(16), 1);

    d.GammaMode = 0;
    EXPECT_EQ(+d.GammaModeRedBack, 0);
    EXPECT_TRUE(d.GammaOpenDialogEnabled.IsEnabled());
    for (const auto& [index, level] : {std::pair(3, 300), {4, -5}, {256, 7}, {-1, 7}})
        d.GammaRedBack.SetLong(index, level);
    EXPECT_EQ(d.GammaRedBack.GetLong(3), 255);
    EXPECT_EQ(d.GammaRedBack.GetLong(4), 0);
    EXPECT_EQ(d.GammaRedBack.GetLength(), 256);

    d.Gamma = 0;
    EXPECT_EQ(+d.GammaColor, 130);
    d.GammaColor = 1;
    EXPECT_EQ(+d.GammaColor, 130);
    EXPECT_EQ(+d.GammaMode, -1);
}

TEST_F(SettingsTest, GammaFactorTakesTenths) {
    d.Gamma = 1;
    for (const auto& [tenths, read] : {std::pair(15, 15), {60, 50}, {1, 2}}) {
        d.GammaFactorLong = tenths;
        EXPECT_EQ(+d.GammaFactorLong, read) << tenths;
    }
    platform::SetDecimalSeparator(',');
    for (const auto& [text, factor] : {std::pair("1.25", Rational(13, 10)),
                                       {"1,2", {6, 5}},
                                       {"much", {6, 5}},
                                       {"2cm", 2},
                                       {"1/2", 1},
                                       {"300000000", 5},
                                       {",5", {1, 2}}}) {
        d.GammaFactor.SetValueAscii(text);
        EXPECT_EQ(d.GammaFactor.GetRational(0), factor) << text;
    }
    EXPECT_EQ(d.GammaFactor.GetValueAscii(0), "0,5");
    EXPECT_EQ(d.GammaFactor.SetFromCurvePoint(64, 128), 2);
    EXPECT_EQ(d.GammaFactor.SetFromCurvePoint(0, 100), 2);
}

TEST_F(SettingsTest, SeparationOfJobsFollowsItsParts) {
    d.ManualFeedEx = 3;
    d.DetectJobSep = 1;
    EXPECT_EQ(+d.DetectJobSep, 1);
    EXPECT_EQ(+d.TagBatchPartitionEx, 0x10000);
    d.DetectJobSep = 0;
    d.TagBatchPartitionEx = 0;
    for (const auto& [separation, mode] : {std::pair(0x10000, 2), {0, 0}, {2, 2}, {1, 2}, {0, 0}}) {
        d.TagBatchPartitionEx = separation;
        EXPECT_EQ(+d.TagBatchPartitionEx, separation);
        EXPECT_EQ(+d.DetectJobSep, mode) << separation;
    }
    EXPECT_THAT(Offered(d.TagBatchPartitionEx), ElementsAre(0, 1, 2, 0x10000));
}

TEST_F(SettingsTest, CodesOfSidesSetTheirParts) {
    EXPECT_THAT(Offered(d.TagReadPage), ElementsAre(0, 2, 6, 3, 7, 1));
    EXPECT_THAT(Offered(d.ScanSide), ElementsAre(0, 2, 6));
    struct {
        int code, type, blank, reverse;
    } cases[] = {{3, 4, 0, 1}, {7, 3, 1, 1}, {2, 4, 0, 0}, {6, 3, 1, 0}, {1, 3, 0, 1}, {0, 3, 0, 0}};
    for (const auto& [code, type, blank, reverse] : cases) {
        d.TagReadPage = code;
        EXPECT_EQ(+d.TagReadPage, code);
        EXPECT_EQ(+d.ScanType, type) << code;
        EXPECT_EQ(+d.TagBlankSkip, blank) << code;
        EXPECT_EQ(+d.ReverseScanType, reverse) << code;
        EXPECT_EQ(+d.ScanSide, code & 6) << code;
        EXPECT_EQ(+d.FrontBack, !reverse) << code;
    }
    d.m_bTwainHost = true;
    d.TwainScanMode = 1;
    EXPECT_THAT(Offered(d.ScanSide), ElementsAre(0));
}

TEST_F(SettingsTest, FeedingFoldsTheButton) {
    EXPECT_THAT(Offered(d.ManualFeedEx), ElementsAre(0, 1, 2, 3));
    d.ManualFeedEx = 1;
    EXPECT_EQ(+d.ManualFeedEx, 1);
    EXPECT_EQ(d.ReadOperationPanel().MFKey, 1);
    platform::TheScanner().ForgetCommands();
    d.ManualFeedDlg = 1;
    EXPECT_EQ(platform::TheScanner().CommandNames(), "");
    d.ManualFeedEx = 3;
    EXPECT_EQ(+d.FeedOption, 3);
    EXPECT_EQ(d.ReadOperationPanel().MFKey, 0);
    EXPECT_TRUE(d.TagScanWait.IsEnabled());
    EXPECT_EQ(d.TagScanWait.GetChoiceAscii(30), "30 sec");
}

TEST_F(SettingsTest, PagesLieAsBeforeOnceTheTextIsNoLongerRecognised) {
    d.KorScanOrientation = 3;
    d.RecognizeDirection = 1;
    EXPECT_EQ(+d.DataOrientation, 1);
    d.RecognizeDirection = 0;
    EXPECT_EQ(+d.KorScanOrientation, 3);
}

TEST_F(SettingsTest, BlankPageLimitInThousandths) {
    EXPECT_EQ(d.BlankSkipSlice.GetValueAscii(0), "1/500");
    d.TagBlankSkip = 1;
    d.BlankSkipSliceCompatible = 25;
    EXPECT_EQ(d.BlankSkipSlice.GetRational(0), Rational(1, 40));
    EXPECT_EQ(d.BlankSkipSliceEx.GetChoiceAscii(25), " 2.5 %");
    platform::SetDecimalSeparator(',');
    EXPECT_EQ(d.BlankSkipSliceEx.GetChoiceAscii(200), "20,0 %");
    d.BlankSkipSlice.SetValueAscii("0,002");
    EXPECT_EQ(d.BlankSkipSlice.GetRational(0), Rational(1, 500));
}

TEST_F(SettingsTest, ColourEffectsAreSetForEachSide) {
    EXPECT_THAT(Offered(d.ColorEffect), ElementsAre(0, 0x10582, 0x20582, 0x30582, 0x1071F, 0x2071F, 0x3071F));
    d.ColorEffectFront = 0x20582;
    d.ColorEffectBack = 0x3071F;
    EXPECT_EQ(InWindow(d.DropOut, 2), 2);
    EXPECT_EQ(InWindow(d.DropOut, -2), 0);
    EXPECT_EQ(InWindow(d.ColorEmphasis, -1), 3);
    EXPECT_EQ(+d.ColorEffectFront, 0x20582);
    EXPECT_EQ(d.ColorEffectFront.GetValueAscii(0), "Drop-out color Green");
    EXPECT_EQ(+d.ColorEffectBack, 0x3071F);
    {
        Selected back(d.Window, -1);
        d.DropOutFront = 1; // the front's first window, whatever is selected
    }
    EXPECT_EQ(InWindow(d.DropOut, 1), 1);
    EXPECT_EQ(InWindow(d.DropOut, -1), 0);

    SetImage(3, 8);
    d.ColorEffectFront2 = 0;
    EXPECT_EQ(+d.ColorEffectFront2, 0x10582);
    EXPECT_EQ(d.ColorEffectFront2.GetValueAscii(0), "Drop-out color Red");
    EXPECT_EQ(d.DropOutFront2.GetValueAscii(0), "Red");
}

TEST_F(SettingsTest, ReadyModesSetTheirParts) {
    EXPECT_THAT(Offered(d.ModeEx), ElementsAre(0x11000000, 0x11000001, 0x11010000, 0x18000000, 0x38000000, 0x38040000));
    struct {
        int mode, samples, bits;
        const char *dither, *text;
    } cases[] = {{0x38040000, 3, 8, "None", "24-bit Smoothing Color"},
                 {0x11000001, 1, 1, "Error Diffusion", "Error Diffusion"},
                 {0x18000000, 1, 8, "None", "256-level Gray"},
                 {0x11010000, 1, 1, "Error Diffusion", "Advanced Text Enhancement"},
                 {0x11000000, 1, 1, "None", "Black and White"}};
    for (const auto& [mode, samples, bits, dither, text] : cases) {
        d.ModeEx = mode;
        EXPECT_EQ(+d.ModeEx, mode);
        EXPECT_EQ(+d.SamplesPerPixel, samples) << mode;
        EXPECT_EQ(+d.BitsPerSample, bits) << mode;
        EXPECT_EQ(d.Dither.GetAscii(), dither) << mode;
        EXPECT_EQ(d.ModeEx.GetValueAscii(0), text);
    }
    for (int unknown : {0x11000007, 0x1100FFFD})
        EXPECT_EQ(ThrownCode([&] { d.ModeEx = unknown; }), PixError::Parameter);
    d.ModeEx = 0x38000000;
    EXPECT_EQ(+d.SamplesPerPixel, 3);
    EXPECT_EQ(+d.FilterEnhancedColor, 0);
    d.ModeLimit = 0x800080;
    EXPECT_THAT(Offered(d.ModeEx), ElementsAre(0x11000000, 0x11000001, 0x11010000));
}

TEST_F(SettingsTest, EdgeSliderAndBrightnessInForce) {
    d.EdgeEmphasisEx = 9;
    EXPECT_EQ(+d.EdgeEmphasisIntensity, 5);
    d.EdgeEmphasis = 0;
    EXPECT_EQ(+d.EdgeEmphasisEx, 3);

    d.BrightnessEx = 90;
    EXPECT_EQ(+d.BrightnessManualFront, 90);
    d.FilterAsc = 1;
    EXPECT_EQ(+d.BrightnessAuto, 1);
    d.BrightnessEx = 7;
    EXPECT_EQ(+d.FilterAscBrightness, 7);
    d.FilterTextEnhanced = 1;
    EXPECT_EQ(+d.FilterAsc, 0);
    d.BrightnessEx = 255;
    EXPECT_EQ(d.TextEnhanceBrightness.GetSignedLevel(), -50);
    d.BrightnessEx = 1;
    EXPECT_EQ(d.TextEnhanceBrightness.GetSignedLevel(), 50);

    WritePrivateProfileStringA("TQ7730X", "TextEnhancedMode", "0", "setscan.ini");
    d.m_bInPanelPrescan = true;
    d.BrightnessEx = 60;
    EXPECT_EQ(+d.BrightnessEx, 60);
}

class UserPreferenceTest : public SettingsTest {
protected:
    UserPreferenceTest() {
        d.UserPreference.Open();
        d.Gamma = 1;
        d.DropOutBack = 2;
        d.GammaGrayFront.SetLong(7, 70);
        d.XResolution = 600;
        d.Dither = "Error Diffusion";
        EXPECT_EQ(d.UserPreference.SavePreference("Letters"), 0);
    }
    void Change() {
        d.Gamma = 0;
        d.DropOutBack = 1;
        d.GammaGrayFront.SetLong(7, 7);
        d.XResolution = 200;
        d.Dither = "None";
        d.EndorserString = "Draft";
    }
    void ExpectLoaded() {
        EXPECT_EQ(d.Dither.GetAscii(), "Error Diffusion");
        EXPECT_EQ(d.EndorserString.GetAscii(), "");
        EXPECT_EQ(+d.Gamma, 1);
        EXPECT_EQ(+d.DropOutBack, 2);
        d.GammaMode = 0;
        EXPECT_EQ(d.GammaGrayFront.GetLong(7), 70);
        EXPECT_EQ(d.XResolution.GetRational(0), 600);
    }
};

TEST_F(UserPreferenceTest, BringsAllSettingsBack) {
    Change();
    d.UserPreference.SetAscii("Letters");
    EXPECT_EQ(d.UserPreference.GetAscii(), "Letters");
    EXPECT_EQ(+d.UserPreferenceSelected, 1);
    ExpectLoaded();
    EXPECT_EQ(d.UserPreference.GetAscii(), ""); // a setting was changed since
    EXPECT_FALSE(d.UserPreferenceEnabled.IsEnabled());
    EXPECT_TRUE(platform::Boxes().empty());
}
TEST_F(UserPreferenceTest, BringsTheUsersBrightnessBack) {
    d.Gamma = 0;
    EXPECT_EQ(d.UserPreference.SavePreference("By hand"), 0);
    d.Brightness = -3;
    d.UserPreference.SetAscii("By hand");
    EXPECT_EQ(+d.BrightnessFront, 128);
    EXPECT_EQ(d.UserPreference.SavePreference("Copy"), 0); // spreads what the user sees
    EXPECT_EQ(+d.Brightness, 128);
}
TEST_F(UserPreferenceTest, StaysWhileNoSettingDiffers) {
    d.UserPreference.SetAscii("Letters");
    host.Send(Message::SaveValue);
    d.PatchcodeEnable = 1;
    EXPECT_EQ(d.UserPreference.GetAscii(), "");
    host.Send(Message::RestoreValue);
    EXPECT_EQ(d.UserPreference.GetAscii(), "Letters");
    host.Send(Message::SetText, IdOf("EndorserString"), "<C0>"); // refused: nothing has changed
    EXPECT_EQ(d.UserPreference.GetAscii(), "Letters");
}
// Hosts set some settings for each batch.
TEST_F(UserPreferenceTest, IsLeftByASetOrAPop) {
    d.m_bTwainHost = true;
    const struct {
        LongTag& tag;
        int value;
        bool staysAtSet;
    } cases[] = {{d.ScanAhead, 1, true}, {d.TwainScanMode, 1, true}, {d.DataOrientation, 3, true}, {d.Gamma, 0, false}};
    for (const auto& [tag, value, staysAtSet] : cases) {
        tag.SaveValue();
        d.UserPreference.Select("Letters");
        tag = value;
        EXPECT_EQ(d.UserPreference.IsSelected(), staysAtSet) << tag.GetName();
        d.UserPreference.Select("Letters");
        tag.RestoreValue();
        EXPECT_EQ(d.UserPreference.IsSelected(), !staysAtSet) << tag.GetName();
    }
}
TEST_F(UserPreferenceTest, KeepsHowPagesLieWithoutRecognition) {
    d.KorScanOrientation = 3;
    d.RecognizeDirection = 1;
    EXPECT_EQ(d.UserPreference.SavePreference("Turned"), 0);
    d.RecognizeDirection = 0;
    d.KorScanOrientation = 2;
    d.UserPreference.SetAscii("Turned");
    d.RecognizeDirection = 0;
    EXPECT_EQ(+d.KorScanOrientation, 3);
}
TEST_F(UserPreferenceTest, BringsAnEmptyListBack) {
    d.m_bBarcodeReaderAvailable = true;
    d.BarcodeEnable = 1;
    d.BarType.SetLength(0);
    EXPECT_EQ(d.UserPreference.SavePreference("No barcodes"), 0);
    d.BarType.SetDefault();
    d.UserPreference.SetAscii("No barcodes");
    EXPECT_EQ(d.BarType.GetLength(), 0);
}
TEST_F(UserPreferenceTest, UnknownNameIsToldAndDeselected) {
    d.UserPreference.SetAscii("Invoices");
    ASSERT_EQ(platform::Boxes().size(), 1u);
    EXPECT_EQ(platform::Boxes()[0].text, "Could not load the specified setting. (Code 2)");
    EXPECT_EQ(d.UserPreference.GetAscii(), "");
}
TEST_F(UserPreferenceTest, SurvivesAFailedOverwrite) {
    Change();
    platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_DISK_FULL, 20);
    for (const char* name : {"Letters", "Invoices"}) EXPECT_EQ(d.UserPreference.SavePreference(name), ERROR_DISK_FULL);
    EXPECT_EQ(d.UserPreference.GetChoice().GetCount(), 2) << "none, and the old one";
    d.UserPreference.SetAscii("Letters");
    ExpectLoaded();
}
TEST_F(UserPreferenceTest, DamagedValuesArePassedOver) {
    CRegistryKey key;
    ASSERT_EQ(key.Open(HKEY_CURRENT_USER,
                       "Software\\Orvik Electronics Inc.\\" + d.GetScannerKeyName() + "\\UserPreference\\Letters",
                       KEY_ALL_ACCESS),
              0);
    key.SetDword(0x7FFFFFFF, "GammaGrayFront.Length");
    key.DeleteValue("GammaRedFront");
    for (const char* text : {"Units", "EndorserString"}) key.SetDword(0x30, text);
    key.SetString("3", "BarType.Length");
    d.Units = 2;
    d.UserPreference.SetAscii("Letters");
    EXPECT_EQ(d.GammaGrayFront.GetLength(), 256);
    EXPECT_EQ(d.GammaRedFront.GetLength(), 256);
    EXPECT_EQ(+d.Units, 2);
    EXPECT_EQ(d.EndorserString.GetAscii(), "");
    EXPECT_EQ(d.BarType.GetLength(), 1);
}
TEST_F(UserPreferenceTest, StoreIsLimited) {
    EXPECT_TRUE(d.AddUserPreferenceEnabled.IsEnabled());
    WritePrivateProfileStringA(d.GetModuleBaseName().c_str(), "UserPreferenceMaxCount", "1", "setscan.ini");
    EXPECT_FALSE(d.AddUserPreferenceEnabled.IsEnabled());
    EXPECT_EQ(d.UserPreference.DeletePreference("Letters"), 0);
    EXPECT_TRUE(d.AddUserPreferenceEnabled.IsEnabled());
}

} // namespace
