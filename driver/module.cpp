// The module as the system sees it: its strings, and the driver that it makes
#include "driver/Bexa/bexa_driver.h"
#include "driver/module_strings.h"
#include "sdklib/driver_entry.h"

static const platform::ModuleExport Exports[] = {
    {"PixMain", 1, reinterpret_cast<FARPROC>(PixMain)},
};

[[maybe_unused]] static const bool Registered = [] {
    platform::RegisterExports(Exports);
    platform::RegisterStrings(ModuleStrings());
    return true;
}();

std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<BexaDriver>(); }
