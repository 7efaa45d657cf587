// What holds for every dialog of the driver
#include "platform/module_exports.h"
#include "sdklib/controls/control_base.h"
#include "sdklib/controls/control_names.h"
#include "tests/driver/dialogs/dialog_host.h"
#include "tests/thrown_code.h"

namespace {

struct Dialog {
    std::string name;
    int id;
    std::string prepare = ""; // settings without which some controls are grey
    bool hasSettings = true;
    int nameField = 0; // OK needs a name in it
};
void PrintTo(const Dialog& dialog, std::ostream* out) { *out << dialog.name; }

// clang-format off
const Dialog Dialogs[] = {
    {"ABOUTDIALOG", 1, "", false},
    {"ADDONCOUNTERDIALOG", 21, "EndorserPrintType=1"},
    {"ADDONDIALOG", 14},
    {"ADDONTEXT_COUNTERDIALOG", 19, "", false},
    {"AREADIALOG", 2},
    {"BARCODEDIALOG", 17},
    {"CONFIGUREDIALOG", 3, "", false},
    {"EXTENDEDAREADIALOG", 5},
    {"EXTENDEDBATCHSEPDIALOG", 0},
    {"EXTENDEDDIALOG", 4},
    {"EXTENDEDMOREDIALOG", 6},
    {"FILTERDIALOG", 20, "ScanType=Duplex"},
    {"FILTERDIALOGEX", 22, "ScanType=Duplex"},
    {"MOREDIALOG", 7},
    {"MOREDIALOGEX", 8, "", false},
    {"OCRDIALOG", 23},
    {"ORIENTATIONDIALOG", 16},
    {"PAGESIZEDIALOG", 0, "", false, 1066},
    {"PREFERENCEDIALOG", 0, "", false, 1064},
    {"SETDIALOG", 10},
};
// clang-format on

struct EveryDialog : testing::TestWithParam<Dialog> {
    EveryDialog() {
        host.Choose("TagBlankSkip=1, XResolution=100, EndorserPrintType=1");
        host.SetNumbers("EndorserIncStart2=7, ScanAheadMaxPages=3, ModeLimit=8");
        EXPECT_EQ(d.UserPreference.SavePreference("Stored"), 0);
        host.SetNumbers("EndorserIncStart2=5, XResolution=200, EndorserPrintType=0, TagBlankSkip=0");
        host.Choose(GetParam().prepare);
    }
    DialogHost host;
    Driver& d = host.Inside();
    const std::string name = GetParam().name;

    // What each tag holds for each window, and how it reads
    std::map<std::string, std::string> Settings() {
        std::map<std::string, std::string> values;
        for (const auto& [tag, id] : d.m_Tags) {
            if (tag == &d.Config_1) continue;
            tag->ForEachVersion([&] { values[tag->GetVersionKey()] = tag->StoredText(); });
            if (tag->GetLength() > 0) values[tag->GetName() + std::string(" reads")] = tag->GetValueAscii(0);
        }
        return values;
    }
    std::vector<std::string> ChangedSince(const std::map<std::string, std::string>& before) {
        std::vector<std::string> changed;
        for (const auto& [key, value] : Settings())
            if (!before.contains(key) || before.at(key) != value) changed.push_back(key + " = " + value);
        return changed;
    }
    void ExpectNothingLeft() {
        EXPECT_EQ(host.CountRegistered(), 0);
        EXPECT_THAT(d.m_Controls, testing::IsEmpty());
        EXPECT_EQ(d.m_hDialog.load(), nullptr);
        EXPECT_THAT(BoxTexts(), testing::IsEmpty());
        EXPECT_EQ(ThrownCode([&] { d.Units.FlushValue(); }), PixError::Parameter) << "a pushed copy";
    }
};

// He ticks every box, and takes something else in every list, slider and field. Each must then show it.
void ChangeEverything(Person& person) {
    for (const HWND control : person.Controls()) {
        const auto [type, caption] = platform::Origins(control);
        if (!IsWindowEnabled(control)) continue;
        SCOPED_TRACE(caption);
        if (type == ControlClass::CheckBox && !person.IsChecked(caption)) {
            person.Click(caption);
            EXPECT_TRUE(person.IsChecked(caption));
        } else if (type == ControlClass::ComboBox) {
            const std::vector<std::string> entries = person.Entries(caption);
            const std::string other = entries.back() == person.Text(caption) ? entries.front() : entries.back();
            person.Choose(caption, other);
            EXPECT_EQ(person.Text(caption), other);
        } else if (type == ControlClass::HSlider || type == ControlClass::HScroll) {
            person.Slide(caption, 1);
            EXPECT_EQ(person.Position(caption), 1);
        } else if (type == ControlClass::Edit) {
            person.Enter(caption, caption.find("End,") == caption.npos ? "2" : "25"); // an end lies behind its start
            EXPECT_THAT(person.Text(caption), testing::StartsWith("2"));
        }
    }
}

} // namespace

TEST_P(EveryDialog, FindsWhatItsControlsNameAndClosesEveryWay) {
    const auto exported = [&](const char* event) {
        return GetProcAddress(platform::DriverModule(), ("_" + name + "_" + event + "@8").c_str()) != nullptr;
    };
    EXPECT_TRUE(exported("start"));
    EXPECT_EQ(exported("exit"), name != "EXTENDEDBATCHSEPDIALOG");
    EXPECT_EQ(exported("exitcancel"), name != "EXTENDEDBATCHSEPDIALOG");

    const auto inspect = [&](Person& person) {
        EXPECT_EQ(d.m_OpenDialogs.GetWindowById(DialogId(GetParam().id)), person.dialog);
        for (const ControlBase* control : d.m_Controls) {
            const std::string caption = platform::Origins(control->m_hWindow).caption;
            EXPECT_TRUE(control->IsBound()) << caption;
            if (control->m_pTag && control->IsBound()) {
                EXPECT_EQ(bool(IsWindowEnabled(control->m_hWindow)), control->m_pTag->IsEnabled()) << caption;
            }
        }
        for (const HWND control : person.Controls()) EXPECT_THAT(WindowText(control), Not(testing::HasSubstr("~")));
        if (GetParam().nameField) person.Type(GetParam().nameField, "Mine");
        person.Ok();
        EXPECT_FALSE(person.IsOpen());
    };
    EXPECT_EQ(host.In(name, inspect), 0);
    EXPECT_EQ(host.In(name, &Person::Cancel), PixError::Cancelled);
    host.In(name, [](Person& person) {
        SendMessageA(person.dialog, WM_CLOSE, 0, 0);
        EXPECT_FALSE(person.IsOpen());
    });
    ExpectNothingLeft();
}

TEST_P(EveryDialog, KeepsChangesAfterOkAndNoneAfterCancel) {
    if (!GetParam().hasSettings) return;
    const auto before = Settings();
    host.In(name, [&](Person& person) {
        ChangeEverything(person);
        const auto has = [&](const char* caption) {
            return std::ranges::any_of(person.Controls(), [&](HWND control) {
                return std::string(platform::Origins(control).caption).starts_with(caption);
            });
        };
        if (has("SDKDefaultFunc")) person.Click("SDKDefaultFunc");
        if (has("UserPreference")) person.Choose("UserPreference", "Stored");
    });
    EXPECT_THAT(ChangedSince(before), testing::IsEmpty());

    std::map<std::string, std::string> shown;
    const auto look = [](Person& person) {
        std::map<std::string, std::string> texts;
        for (const HWND control : person.Controls())
            texts[platform::Origins(control).caption] = WindowText(control) +
                                                        std::to_string(SendMessageA(control, BM_GETCHECK, 0, 0)) +
                                                        std::to_string(SendMessageA(control, TBM_GETPOS, 0, 0));
        return texts;
    };
    host.In(name, [&](Person& person) {
        ChangeEverything(person);
        shown = look(person);
        person.Ok();
    });
    EXPECT_THAT(ChangedSince(before), Not(testing::IsEmpty()));
    host.In(name, [&](Person& person) { EXPECT_EQ(look(person), shown); });
    ExpectNothingLeft();
}

INSTANTIATE_TEST_SUITE_P(, EveryDialog, testing::ValuesIn(Dialogs), [](const auto& row) { return row.param.name; });

TEST(CancelledDialog, IsTheLastError) {
    DialogHost host;
    EXPECT_EQ(host.In(Message::SetDialog, &Person::Cancel), PixError::Cancelled);
    EXPECT_EQ(host.Get("LastError"), PixError::Cancelled);
}
