// The module as the system sees it: its strings, and the driver that it makes
#include "driver/Bexa/bexa_driver.h"
#include "platform/module_exports.h"
#include "sdklib/driver_entry.h"

static const platform::ModuleExport Exports[] = {
    {"PixMain", 1, reinterpret_cast<FARPROC>(PixMain)},
};

// The model names end at the first missing number.
static constexpr platform::ModuleString Strings[] = {
    {150, "Orvik TQ-7730X"},
    {151, "Orvik TQ-3410"},
    {152, "Orvik TQ-5520"},
};

[[maybe_unused]] static const bool Registered = [] {
    platform::RegisterExports(Exports);
    platform::RegisterStrings(Strings);
    return true;
}();

std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<BexaDriver>(); }
