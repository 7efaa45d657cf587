#include "tests/sdklib/test_driver.h"

std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<TestDriver>(); }

void RegisterTestModule() {
    static constexpr platform::DialogTemplate Dialogs[] = {{"ABOUTDIALOG", ""},     {"AREADIALOG", ""},
                                                           {"CONFIGUREDIALOG", ""}, {"EXTENDEDDIALOG", ""},
                                                           {"MOREDIALOG", ""},      {"SETDIALOG", ""}};
    platform::RegisterStrings(ModuleStrings());
    platform::RegisterDialogs(Dialogs);
}
