// The module as the system sees it: its strings, and the driver that it makes
#include "driver/Bexa/bexa_driver.h"
#include "driver/module_strings.h"
#include "sdklib/driver_entry.h"

static const platform::ModuleExport Exports[] = {
    {"PixMain", 1, reinterpret_cast<FARPROC>(PixMain)},
};

// While the module is loaded, the system knows them.
static const struct Module {
    Module() {
        platform::RegisterExports(Exports);
        platform::RegisterStrings(ModuleStrings());
    }
    ~Module() {
        platform::RegisterExports({});
        platform::RegisterStrings({});
        _set_new_handler(nullptr);
    }
} Loaded;

std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<BexaDriver>(); }
