// The imprinter's text, put together with the menu and the counters' dialogs
#include "driver/tagdefs/dialogs/addon_dialog.h"
#include "tests/driver/dialogs/dialog_host.h"

namespace {
void Insert(Person& addon, const std::string& item, Person::Script lengths = {}) {
    platform::ChooseMenuItem(item);
    lengths ? addon.Open("SDKEndorserSpCharFunc", lengths) : addon.Click("SDKEndorserSpCharFunc");
}
} // namespace

TEST(Counters, TheMenuInsertsTokensWithTheLengthsThatAreAskedFor) {
    DialogHost host;
    host.In("ADDONDIALOG", [&](Person& addon) {
        addon.Click("EndorserPrintType");
        addon.Type(EndorserTextField, "");
        addon.Click("SDKEndorserSpCharFunc"); // nothing is chosen
        Insert(addon, "Current time");
        Insert(addon, "Single counter with number of characters", [](Person& person) {
            EXPECT_FALSE(person.IsEnabled("EndorserCounterLength2"));
            person.Type("EndorserCounterLength", "4");
            person.Ok();
        });
        Insert(addon, "Double counter with number of characters", &Person::Cancel);
        Insert(addon, "Double counter with number of characters", [](Person& person) {
            EXPECT_EQ(person.Text("EndorserCounterLength"), "9");
            person.Type("EndorserCounterLength", "5");
            person.Type("EndorserCounterLength2", "3");
            person.Ok();
        });
        EXPECT_EQ(addon.Text(EndorserTextField), "<TIME><C4><C3C5>");
    });
}

TEST(Counters, TheNextSheetIsPrintedWithTheStartValuesOfTheirDialogs) {
    DialogHost host;
    host.In("ADDONDIALOG", [&](Person& addon) {
        addon.Click("EndorserPrintType");
        addon.Type(EndorserTextField, "No.");
        Insert(addon, "Double counter with number of characters", [](Person& person) {
            person.Type("EndorserCounterLength", "3");
            person.Type("EndorserCounterLength2", "2");
            person.Ok();
        });
        const auto start = [&](const char* button, const char* title, const char* value) {
            addon.Open(button, [&](Person& person) {
                EXPECT_EQ(person.Title(), title);
                person.Type("EndorserIncStartDlg", value);
                person.Ok();
            });
        };
        start("SDKAddonCounter1", "First Counter", "41");
        start("SDKAddonCounter2", "Second Counter", "7");
        addon.Ok();
    });
    host.SetResolution(100);
    host.scanner.AddSheet();
    EXPECT_EQ(host.ScanAll().at(0).Text("LastPageEndorser"), "No.07.041");
}
