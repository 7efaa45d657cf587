// How the framework runs a dialog of any module
#include "platform/library_table.h"
#include "sdklib/controls/control_names.h"
#include "tests/person.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {
std::string g_Calls;
int g_Failure;

template <char Mark> int Note(SDKDriverBaseC*, HWND window) {
    g_Calls += window ? Mark : '0';
    if (const int code = std::exchange(g_Failure, 0)) ThrowError(code);
    return 0;
}

// The module has a plain dialog and one for the driver's model.
struct DialogRunner : testing::Test {
    DialogRunner() {
        g_Calls.clear();
        platform::RegisterDialogs(dialogs);
        platform::RegisterExports(exports);
    }
    ~DialogRunner() override {
        platform::RegisterDialogs({});
        platform::RegisterExports({});
    }
    int Run() { return host.driver->DoModalDialog(nullptr, "TRIAL"); }

    static constexpr platform::DialogItem Items[] = {{ControlClass::PushFunc, 10, "Work,Work"},
                                                     {ControlClass::Static, 11, "#4401"},
                                                     {ControlClass::ComboBox, 12, "NoSuchTag"},
                                                     {"SDKHotLink", 13, "idle"},
                                                     {WC_BUTTONA, IDOK, "OK"}};
    TestHost host;
    const std::string name = "TRIAL_" + std::to_string(host.driver->m_nModelStringId);
    const std::string start = "_" + name + "_start@8", exit = "_" + name + "_exit@8", cancel = name + "_exitcancel";
    const platform::DialogTemplate dialogs[2] = {{"TRIAL", "Plain"}, {name.c_str(), "Of the model", Items}};
    const platform::ModuleExport exports[4] = {{start.c_str(), 1, platform::Export(Note<'s'>)},
                                               {exit.c_str(), 2, platform::Export(Note<'x'>)},
                                               {cancel.c_str(), 3, platform::Export(Note<'c'>)},
                                               {"_Work@8", 4, platform::Export(Note<'w'>)}};
};
} // namespace

TEST_F(DialogRunner, TakesTheTemplateOfTheModelAndItsHandlers) {
    const auto look = [&](Person& person) {
        EXPECT_EQ(person.Title(), "Of the model");
        EXPECT_EQ(person.Text(11), host.driver->GetString(PixError::NoPage));
        EXPECT_FALSE(person.IsEnabled(12));
        person.Click("Work");
        person.Ok();
    };
    EXPECT_EQ(Person::In([&] { return Run(); }, look), 0);
    EXPECT_EQ(Run(), PixError::Cancelled);
    EXPECT_EQ(g_Calls, "swxs0") << "the handler of Cancel gets no window";
}

TEST_F(DialogRunner, ShowsErrorsAndGoesOnUnlessTheStartFails) {
    const auto fail = [](Person& person) {
        for (const auto& [button, code] :
             {std::pair(10, PixError::Jam), {10, PixError::Cancelled}, {IDOK, PixError::Lamp}}) {
            g_Failure = code;
            person.Click(button);
            EXPECT_TRUE(person.IsOpen());
        }
    };
    Person::In([&] { return Run(); }, fail);
    g_Failure = PixError::NoMemory;
    EXPECT_EQ(Run(), PixError::NoMemory);
    const auto boxOf = [](int code) { return testing::Field(&platform::Box::text, HasSubstr(std::to_string(code))); };
    EXPECT_THAT(platform::Boxes(), ElementsAre(boxOf(PixError::Jam), boxOf(PixError::Lamp), boxOf(PixError::NoMemory)));
    EXPECT_EQ(host.driver->m_hDialog.load(), nullptr);
}
