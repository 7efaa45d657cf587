// Page sizes and preferences that a user saves under a name
#include "tests/driver/dialogs/dialog_host.h"

using testing::ElementsAre, testing::HasSubstr, testing::IsEmpty;

namespace {

constexpr int PreferenceName = 1064;

void SaveSize(Person& area, const std::string& name, const std::string& inchesWide) {
    area.Open("SDKAddPageSize", [&](Person& person) {
        person.Enter("CustomPageSize", name);
        person.Enter("CustomPageWidthInch", inchesWide);
        person.Enter("CustomPageLengthInch", "4");
        person.Ok();
    });
}
void SavePreference(Person& main, const std::string& name) {
    main.Open("SDKAddPreference", [&](Person& person) {
        person.Type(PreferenceName, name);
        person.Ok();
    });
}
double Inches(const Rational& value) { return double(value.num) / value.den; }

struct OwnEntries : testing::Test {
    OwnEntries() { host.Set("Units", 1); }
    DialogHost host;
    Driver& d = host.Inside();
};

} // namespace

TEST_F(OwnEntries, APageSizeIsSavedAfterBadNamesAndAScanUsesIt) {
    host.In("AREADIALOG", [&](Person& area) {
        const std::string unit = area.Text("Units");
        area.Open("SDKAddPageSize", [&](Person& person) {
            for (const char* name : {"  ", "a\\b", "a4 - 210 x 297 mm"}) {
                person.Type("CustomPageSize", name);
                person.Ok();
                EXPECT_EQ(host.CountRegistered(), 2) << name;
            }
            person.Enter("CustomPageWidthInch", "1");
            EXPECT_EQ(Rational(d.CustomPageWidthInch), Rational(550, 254)) << "the scanner's narrowest";
            person.Enter("CustomPageWidthInch", "3");
            person.Enter("CustomPageLengthInch", "4");
            person.Type("CustomPageSize", "  Card  ");
            person.Choose("Units", person.Entries("Units").back());
            person.Ok();
        });
        EXPECT_EQ(area.Text("PageSizeEx"), "Card");
        EXPECT_EQ(area.Text("Units"), unit);
        area.Ok();
    });
    EXPECT_THAT(BoxTexts(), ElementsAre("Invalid name.", "Invalid name.", "Invalid name."));

    host.SetResolution(100);
    host.scanner.AddSheet();
    const DeliveredPage page = host.ScanAll().at(0);
    EXPECT_NEAR(page.Tag("ImageWidth"), 300, 8);
    EXPECT_EQ(page.Tag("ImageLength"), 400);

    host.End();
    LinkedDriver next;
    ASSERT_EQ(next.Send(Message::StartDriver), 0);
    EXPECT_GE(static_cast<Driver&>(next.Inside()).PageSize.FindPageSize("Card"), 0);
    next.End();
}

TEST_F(OwnEntries, ATurnedPageIsOfferedUpright) {
    host.Choose("PageSize=A5, DataOrientation=Landscape");
    host.In("AREADIALOG", [&](Person& area) {
        area.Open("SDKAddPageSize", [&](Person& person) {
            EXPECT_NEAR(Inches(d.CustomPageWidthInch), 148 / 25.4, 0.1);
            EXPECT_NEAR(Inches(d.CustomPageLengthInch), 210 / 25.4, 0.1);
            person.Cancel();
        });
        area.Cancel();
    });
}

TEST_F(OwnEntries, APageSizeIsOverwrittenOnlyAfterYesAndOnlyWhole) {
    host.In("AREADIALOG", [&](Person& area) {
        SaveSize(area, "Card", "3");
        SaveSize(area, "Slip", "5");
        platform::AnswerBox(IDNO);
        SaveSize(area, "card", "6");
        EXPECT_EQ(area.Text("PageSizeEx"), "Slip");

        platform::AnswerBox(IDYES);
        platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_DISK_FULL);
        SaveSize(area, "Card", "6");
        platform::FailRegistryCalls(platform::RegistryCall::Write, 0);
        EXPECT_EQ(BoxTexts().back(), "Could not save custom page size. (Code 112)");
        area.Choose("PageSizeEx", "Card");
        EXPECT_EQ(Rational(d.ImageWidthInch), Rational(3));

        platform::AnswerBox(IDYES);
        SaveSize(area, "Card", "6");
        EXPECT_EQ(Rational(d.ImageWidthInch), Rational(6));
        SaveSize(area, "Badge", "3");
        const int slip = d.PageSize.FindPageSize("Slip");
        EXPECT_EQ(d.PageSize.FindPageSize("Card"), slip + 1);
        EXPECT_EQ(d.PageSize.FindPageSize("Badge"), slip + 2);
    });
}

TEST_F(OwnEntries, ThePersonLearnsThatAnOldPageSizeStays) {
    constexpr int DeletionsOfASave = 3;
    host.In("AREADIALOG", [&](Person& area) {
        SaveSize(area, "Card (Rotated)", "4");
        platform::AnswerBox(IDYES);
        platform::FailRegistryCalls(platform::RegistryCall::Delete, ERROR_ACCESS_DENIED, DeletionsOfASave);
        SaveSize(area, "Card", "3");
        EXPECT_EQ(BoxTexts().back(), "Could not delete the specified page size. (Code 5)");
        EXPECT_EQ(area.Text("PageSizeEx"), "Card");
    });
}

TEST_F(OwnEntries, PageSizesAreDeletedOneByOneOrWithShiftAllAtOnce) {
    host.In("AREADIALOG", [&](Person& area) {
        const std::vector<std::string> ofModel = area.Entries("PageSizeEx");
        for (const char* name : {"One", "Two", "Three"}) SaveSize(area, name, "3");
        area.Click("SDKDeletePageSize"); // No
        EXPECT_THAT(BoxTexts(), ElementsAre("Are you sure you want to delete 'Three'?"));
        platform::AnswerBox(IDYES);
        area.Click("SDKDeletePageSize");
        EXPECT_EQ(area.Text("PageSizeEx"), "Two");

        platform::HoldKey(VK_SHIFT);
        platform::AnswerBox(IDYES);
        area.Click("SDKDeletePageSize");
        EXPECT_EQ(area.Entries("PageSizeEx"), ofModel);
        EXPECT_EQ(GetFocus(), area.Find("SDKAddPageSize"));
    });
}

TEST_F(OwnEntries, ASheetIsMeasuredAndTheNextScanKnowsNothingOfIt) {
    host.Choose("XResolution=150, BitsPerSample=8");
    const int width = host.Get("ImageWidth");
    EXPECT_EQ(host.Call("SDKCustomAutoSize"), PixError::NoPage);
    EXPECT_EQ(Rational(d.CustomPageWidthInch), Rational(0));

    platform::Sheet card;
    card.width = platform::UnitsFromMillimetres(90);
    card.length = platform::UnitsFromMillimetres(120);
    host.scanner.AddSheet(card);
    host.scanner.AddSheet();
    EXPECT_EQ(host.Call("SDKCustomAutoSize"), 0);
    EXPECT_NEAR(Inches(d.CustomPageWidthInch), 90 / 25.4, 0.06);
    EXPECT_NEAR(Inches(d.CustomPageLengthInch), 120 / 25.4, 0.06);

    const std::vector<DeliveredPage> pages = host.ScanAll();
    ASSERT_EQ(pages.size(), 1u);
    EXPECT_EQ(pages[0].Tag("ImageWidth"), width);
    EXPECT_EQ(pages[0].Tag("BitsPerSample"), 8);
}

TEST_F(OwnEntries, APreferenceIsSavedOverwrittenAndThereForTheNextDriver) {
    host.In("SETDIALOG", [&](Person& main) {
        host.SetResolution(100);
        main.Open("SDKAddPreference", [&](Person& person) {
            for (const char* name : {" ", "a\\b", " Bills "}) {
                person.Type(PreferenceName, name);
                person.Ok();
            }
        });
        EXPECT_THAT(BoxTexts(), ElementsAre("Invalid name.", "Invalid name."));
        EXPECT_EQ(main.Text("UserPreference"), "Bills");

        host.SetResolution(150);
        SavePreference(main, "BILLS"); // No
        EXPECT_THAT(BoxTexts().back(), HasSubstr("The 'BILLS' setting already exists."));
        platform::AnswerBox(IDYES);
        platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_DISK_FULL);
        SavePreference(main, "BILLS");
        platform::FailRegistryCalls(platform::RegistryCall::Write, 0);
        EXPECT_EQ(BoxTexts().back(), "Could not save user preference. (Code 112)");
        main.Choose("UserPreference", "Bills");
        EXPECT_EQ(d.XResolution.Dpi(), 100);

        host.SetResolution(150);
        platform::AnswerBox(IDYES);
        SavePreference(main, "BILLS");
        EXPECT_THAT(main.Entries("UserPreference"), ElementsAre("", "BILLS"));
    });
    host.End();
    LinkedDriver next;
    ASSERT_EQ(next.Send(Message::StartDriver), 0);
    Driver& other = static_cast<Driver&>(next.Inside());
    other.UserPreference.SetAscii("BILLS");
    EXPECT_EQ(other.XResolution.Dpi(), 150);
    next.End();
}

TEST_F(OwnEntries, OnlyTheSelectedPreferenceIsDeleted) {
    host.In("SETDIALOG", [&](Person& main) {
        host.Call("SDKDeletePreference");
        EXPECT_THAT(BoxTexts(), IsEmpty());
        for (const char* name : {"Bills", "Letters"}) SavePreference(main, name);
        main.Click("SDKDeletePreference"); // No
        EXPECT_EQ(main.Text("UserPreference"), "Letters");
        platform::AnswerBox(IDYES);
        platform::FailNextRegistryCall(platform::RegistryCall::Delete, ERROR_ACCESS_DENIED);
        main.Click("SDKDeletePreference");
        EXPECT_EQ(BoxTexts().back(), "Could not delete the specified setting. (Code 5)");
        EXPECT_EQ(main.Text("UserPreference"), "Letters") << "it is still there";
        platform::AnswerBox(IDYES);
        main.Click("SDKDeletePreference");
        EXPECT_THAT(main.Entries("UserPreference"), ElementsAre("", "Bills"));
        EXPECT_FALSE(main.IsEnabled("SDKDeletePreference"));
        EXPECT_EQ(GetFocus(), main.Find("SDKAddPreference"));
    });
}
