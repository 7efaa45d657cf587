// The controls of the dialogs, as a person uses them
#include "platform/module_exports.h"
#include "sdklib/controls/dialog_param.h"
#include "tests/driver/dialogs/dialog_host.h"
#include "tests/thrown_code.h"
#include <fstream>
#include <set>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
struct Controls : testing::Test {
    DialogHost host;
    Driver& d = host.Inside();
};
} // namespace

TEST_F(Controls, WhatThePersonChoosesIsScanned) {
    host.scanner.AddSheet();
    EXPECT_EQ(host.In(Message::SetDialog,
                      [](Person& person) {
                          person.Choose("ModeEx", "256-level Gray");
                          person.Choose("XResolution", "100 dpi");
                          person.Slide("BrightnessEx", 199);
                          person.Open("Area...", [](Person& area) {
                              area.Choose("Units", "Inches");
                              area.Type("ImageWidthInch", "2");
                              area.Type("ImageLengthInch", "3"); // and OK with the enter key, from within the field
                              SendMessageA(area.dialog, WM_COMMAND, IDOK, 0);
                          });
                          person.Ok();
                      }),
              0);
    EXPECT_EQ(host.Get("Brightness"), 200);
    ASSERT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(host.page.Tag("BitsPerSample"), 8);
    EXPECT_EQ(host.page.Tag("ImageWidth"), 200);
    EXPECT_EQ(host.page.Tag("ImageLength"), 300);
}

// The front's text is enhanced, and has its brightness elsewhere.
TEST_F(Controls, OkAloneLeavesTheBrightnessOfAGreyBack) {
    host.SetNumbers("ScanType=4, FilterTextEnhanced=1, Window=-1, BitsPerSample=8, Window=0, Brightness=60");
    host.In(Message::SetDialog, [](Person& person) { person.Ok(); });
    for (const int window : {1, -1}) {
        host.Set("Window", window);
        EXPECT_EQ(host.Get("Brightness"), 60) << window;
    }
}

TEST_F(Controls, OneChangeShowsInAllOpenDialogs) {
    Person main = host.OpenModeless();
    main.Choose("ModeEx", "24-bit Color");
    EXPECT_FALSE(main.IsEnabled("FilterAsc"));
    main.Choose("ModeEx", "Black and White");
    EXPECT_TRUE(main.IsEnabled("FilterAsc"));
    main.Slide("ContrastManualUser", 0);
    EXPECT_EQ(main.Text("ContrastUser"), "1");

    host.In("FILTERDIALOG", [&](Person& filter) {
        filter.Click("CropDetect");
        EXPECT_EQ(host.Get("CropDetect"), 2);
        filter.Click("CropDetect");
        EXPECT_EQ(host.Get("CropDetect"), 0);
        filter.Click("FilterTextEnhanced");
        EXPECT_THAT(main.Text("ModeEx"), HasSubstr("Text Enhancement"));
    });
    EXPECT_EQ(main.Text("ModeEx"), "Black and White") << "cancelled";
}

TEST_F(Controls, AFieldKeepsItsLimitsAndWhatNobodyTyped) {
    host.Choose("PageSize=A4 - 210 x 297 mm");
    const Rational width = d.ImageWidthInch;
    host.In(Message::AreaDialog, [](Person& person) {
        person.Click("ImageWidthInch");
        person.Ok();
    });
    EXPECT_EQ(Rational(d.ImageWidthInch), width) << "not the rounded one that was shown";

    host.In("ADDONDIALOG", [&](Person& person) {
        person.Click("EndorserPrintType");
        person.Type("EndorserYOffset", "9876");
        d.UpdateControls(true);
        EXPECT_EQ(person.Text("EndorserYOffset"), "987");
        SetFocus(person.dialog);
        EXPECT_EQ(person.Text("EndorserYOffset"), "500");
    });
}

TEST_F(Controls, TheHostLimitsWhatADialogOffers) {
    host.Set("DisableTags", 2);
    host.In(
        Message::SetDialog,
        [](Person& person) {
            person.Open("About...", &Person::Ok);
            EXPECT_THAT(person.Entries("ModeEx"), Not(Contains(HasSubstr("Gray"))));
            EXPECT_FALSE(person.IsEnabled("XResolution"));
        },
        DialogFlag::BiLevelOnly);
    host.Set("DisableTags", 0);

    Person modeless = host.OpenModeless(DialogFlag::BiLevelOnly);
    host.In(Message::AboutDialog, &Person::Ok);
    EXPECT_THAT(modeless.Entries("ModeEx"), Not(Contains(HasSubstr("Gray"))));
    modeless.Cancel();
    EXPECT_THAT(host.OpenModeless().Entries("ModeEx"), Contains(HasSubstr("Gray")));

    host.Set("Window", 1); // a setting that serves all windows is locked
    host.In(Message::SetDialog, [](Person& person) {
        EXPECT_TRUE(person.IsEnabled("XResolution"));
        EXPECT_FALSE(person.IsEnabled("ManualFeedDlg"));
    });
}

TEST_F(Controls, TheTimerShowsWhatTheHostChangesAndSlowsDownWhenToldTo) {
    platform::FreezeClock();
    Person person = host.OpenModeless();
    const auto shownAfter = [&](DWORD milliseconds) {
        platform::Advance(milliseconds);
        platform::RunDueTimers();
        return person.Text("XResolution");
    };
    host.SetResolution(150);
    host.Set("DisableTimer", 1);
    EXPECT_NE(shownAfter(999), "150 dpi");
    EXPECT_EQ(shownAfter(1), "150 dpi");
    host.SetResolution(100);
    EXPECT_EQ(shownAfter(9999), "150 dpi");
    EXPECT_EQ(shownAfter(1), "100 dpi");
}

TEST_F(Controls, ThePreviewButtonCallsTheHost) {
    static std::function<void()> preview;
    preview = [&] { host.Choose("PageSize=A5 - 148 x 210 mm"); };
    const auto isEnabled = [](bool expected) {
        return [=](Person& person) { EXPECT_EQ(person.IsEnabled("Preview"), expected); };
    };
    host.In(Message::AreaDialog, isEnabled(false));
    host.Set("PreviewCallback", reinterpret_cast<intptr_t>(+[] { return preview(), 0; }));
    host.In(Message::AreaDialog, isEnabled(false), DialogFlag::SetupOnly);
    host.In(Message::AreaDialog, [](Person& person) {
        person.Click("Preview");
        EXPECT_THAT(person.Text("PageSizeEx"), HasSubstr("A5"));
    });
}

TEST_F(Controls, DefaultResetsTheSettingsAndCancelBringsThemBackWithTheirPreference) {
    host.Choose("BitsPerSample=8, Compression=6, XResolution=150, EndorserPrintType=1, EndorserYOffset=20");
    ASSERT_EQ(d.UserPreference.SavePreference("Mine"), 0);
    d.UserPreference.SetAscii("Mine");
    host.In(Message::SetDialog, [&](Person& person) {
        EXPECT_EQ(person.Text("UserPreference"), "Mine");
        person.Click("Default");
        EXPECT_EQ(person.Text("ModeEx"), "Black and White");
        EXPECT_EQ(person.Text("UserPreference"), "");
        EXPECT_EQ(host.Get("UseOldAffects"), 0);
    });
    EXPECT_EQ(host.Get("Compression"), 6);
    EXPECT_EQ(host.Get("EndorserYOffset"), 20);
    EXPECT_EQ(d.UserPreference.GetAscii(), "Mine");
    EXPECT_EQ(host.Get("UseOldAffects"), 1);
}

TEST_F(Controls, SpeakTheLanguageOfTheHost) {
    platform::AddTranslation("Barcode", "Strichcode");
    platform::AddTranslation("Enable~barcodearea", "Begrenzen");
    platform::AddTranslation("Cancel", "Abbrechen");
    host.In("BARCODEDIALOG", [](Person& person) {
        EXPECT_EQ(person.Title(), "Strichcode");
        EXPECT_EQ(person.Text("BarSearchArea"), "Begrenzen");
        EXPECT_EQ(person.Text("Barcode128"), "Enable");
        EXPECT_EQ(person.Text(IDCANCEL), "Abbrechen");
    });
    host.In(Message::AboutDialog, [](Person& person) { EXPECT_EQ(person.Text("#0"), GetFrameworkVersion()); });
}

TEST_F(Controls, TheImprinterDialogStaysOpenUntilItsTextCanBePrinted) {
    constexpr int Field = 1121;
    const int result = host.In("ADDONDIALOG", [&](Person& person) {
        EXPECT_FALSE(person.IsEnabled(Field) || person.IsEnabled("Text :"));
        person.Click("EndorserPrintType");
        for (const std::string& text : {std::string("<C0>"), std::string(33, 'x')}) {
            person.Type(Field, text);
            person.Ok();
            EXPECT_EQ(GetFocus(), person.Find(Field));
            EXPECT_EQ(host.CountRegistered(), 1);
        }
        host.Set("EndorserIncStart", 12);
        person.Type(Field, "No.<C3>");
        person.Ok();
    });
    EXPECT_EQ(result, 0);
    EXPECT_THAT(BoxTexts(), ElementsAre("Wrong Format", "String too long"));
    EXPECT_EQ(d.GetImprinterFormat(), "No.[012]");

    host.In("ADDONDIALOG", [&](Person& person) {
        SendMessageA(person.Find(Field), EM_REPLACESEL, TRUE, LPARAM("!"));
        EXPECT_EQ(person.Text(Field), "No.<C3>!") << "the caret stood at the end";
    });
    EXPECT_EQ(host.GetText("EndorserString"), "No.<C3>");
}

TEST_F(Controls, TheBatchSeparationDialogTakesTheCaptionOfTheHost) {
    const std::pair<const char*, const char*> cases[] = {{"Separate", "Separate"}, {nullptr, "Config_1"}};
    for (const auto& [caption, title] : cases) {
        const BatchSepDialogRequest request{sizeof request, host.window, caption};
        Person::In([&] { host.Set("TwainBatchsepDlg", reinterpret_cast<intptr_t>(&request)); },
                   [&](Person& person) {
                       EXPECT_EQ(person.Title(), title);
                       EXPECT_EQ(GetParent(person.dialog), host.window);
                   });
    }
}

TEST_F(Controls, AButtonReadsAGammaTableFromAFile) {
    const auto press = [&](const char* name) {
        const auto function = reinterpret_cast<DialogFunction>(GetProcAddress(platform::DriverModule(), name));
        return ThrownCode([&] { EXPECT_EQ(function(&d, host.window), 0); });
    };
    std::ofstream file(platform::HostPath("C:\\red.pxg"));
    file << "Negative\r\n256\r\n";
    for (int level = 255; level >= 0; --level) file << level << "\r\n";
    file.close();
    platform::AnswerFileDialog("C:\\red.pxg");
    EXPECT_EQ(press("_SDKDitherAReadFunc@8"), 0) << "the driver has no such tag, and nobody is asked";
    EXPECT_EQ(press("_SDKGammaRedReadFunc@8"), 0);
    EXPECT_EQ(d.GammaRedFront.Stored(5), 250);
    EXPECT_EQ(press("_SDKGammaBlueReadFunc@8"), 0) << "cancelled";
    platform::AnswerFileDialog("C:\\missing.pxg");
    EXPECT_EQ(press("_SDKGammaMonoReadFunc@8"), PixError::CannotOpen);
}

TEST_F(Controls, ArrowsPointFourWaysUnlessTheyAreSwitchedOff) {
    const auto iconOf = [&](int id, int arrow) {
        const HWND button = platform::AddWindow(host.window, id);
        CreateArrowIcon(host.window, id, arrow);
        return SendMessageA(button, STM_GETICON, 0, 0);
    };
    std::set<std::vector<int>> pictures;
    for (const int arrow : {ArrowLeft, ArrowRight, ArrowUp, ArrowDown}) {
        EXPECT_NE(iconOf(arrow + 1, arrow), 0);
        pictures.insert(platform::Drawing().back().numbers);
    }
    EXPECT_EQ(pictures.size(), 4u);
    WritePrivateProfileStringA("Options", "SetIcon", "0", "setscan.ini");
    EXPECT_EQ(iconOf(9, ArrowUp), 0);
    DestroyWindow(host.window);
}
