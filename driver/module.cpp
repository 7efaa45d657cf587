// The module as the system sees it: its exports, dialogs and strings, and the driver that it makes
#include "driver/Bexa/bexa_driver.h"
#include "driver/Bexa/shading.h"
#include "driver/host_side/maintenance.h"
#include "driver/module_strings.h"
#include "driver/panel/help.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "platform/library_table.h"
#include "sdklib/controls/file_buttons.h"
#include "sdklib/driver_entry.h"
#include <deque>

namespace {
using platform::Export;

int SDKMaintenanceFunc(Driver& driver, HWND button) {
    return StartMaintenance(driver, button, GetMaintenanceCommand(driver));
}
int SetLocaleEnable() { return 1; } // this driver follows iLanguage of setscan.ini

// Ordinals count from 1 in this order; the handlers of the dialogs follow.
const std::pair<const char*, FARPROC> Functions[] = {
    {"PixMain", Export(PixMain)},
    {"SDKDialogFunc", Export(SDKDialogFunc)},
    {"SDKDefaultFunc", Export(Exported<SDKDefaultFunc>)},
    {"SDKRescanFunc", Export(Exported<SDKRescanFunc>)},
    {"SDKAddPageSize", Export(Exported<SDKAddPageSize>)},
    {"SDKDeletePageSize", Export(Exported<SDKDeletePageSize>)},
    {"SDKCustomAutoSize", Export(Exported<SDKCustomAutoSize>)},
    {"SDKAddPreference", Export(Exported<SDKAddPreference>)},
    {"SDKDeletePreference", Export(Exported<SDKDeletePreference>)},
    {"SDKAddonCounter1", Export(Exported<SDKAddonCounter1>)},
    {"SDKAddonCounter2", Export(Exported<SDKAddonCounter2>)},
    {"SDKEndorserSpCharFunc", Export(Exported<SDKEndorserSpCharFunc>)},
    {"SDKGammaDlgFunc", Export(Exported<SDKGammaDlgFunc>)},
    {"SDKOpenGammaFunc", Export(Exported<SDKOpenGammaFunc>)},
    {"_SDKGammaMonoReadFunc@8", Export(SDKGammaMonoReadFunc)},
    {"_SDKGammaRedReadFunc@8", Export(SDKGammaRedReadFunc)},
    {"_SDKGammaGreenReadFunc@8", Export(SDKGammaGreenReadFunc)},
    {"_SDKGammaBlueReadFunc@8", Export(SDKGammaBlueReadFunc)},
    {"_SDKDitherAReadFunc@8", Export(SDKDitherAReadFunc)},
    {"_SDKDitherBReadFunc@8", Export(SDKDitherBReadFunc)},
    {"SDKHelpFunc", Export(Exported<SDKHelpFunc>)},
    {"SDKMaintenanceFunc", Export(Exported<SDKMaintenanceFunc>)},
    {"SetLocaleEnable", Export(SetLocaleEnable)},
};

// clang-format off
constexpr const DriverDialog* Dialogs[] = {
    &dialogs::About, &dialogs::Configure,
    &dialogs::Set, &dialogs::Area, &dialogs::More, &dialogs::MoreEx, &dialogs::Filter,
    &dialogs::Extended, &dialogs::ExtendedArea, &dialogs::ExtendedMore, &dialogs::FilterEx,
    &dialogs::Addon, &dialogs::Barcode, &dialogs::Orientation, &dialogs::Ocr, &dialogs::BatchSeparation,
    &dialogs::PageSize, &dialogs::Preference, &dialogs::AddonCounter, &dialogs::AddonTextCounter,
};
// clang-format on

// While the module is loaded, the system knows them.
class Module {
public:
    Module() {
        for (const auto& [name, function] : Functions) AddExport(name, function);
        for (const DriverDialog* dialog : Dialogs) AddDialog(*dialog);
        platform::RegisterExports(m_Exports);
        platform::RegisterDialogs(m_Forms);
        platform::RegisterStrings(ModuleStrings());
    }
    ~Module() {
        platform::RegisterExports({});
        platform::RegisterDialogs({});
        platform::RegisterStrings({});
        _set_new_handler(nullptr);
    }

private:
    void AddExport(std::string name, FARPROC function) {
        const int ordinal = static_cast<int>(m_Exports.size()) + 1;
        if (function) m_Exports.push_back({m_Names.emplace_back(std::move(name)).c_str(), ordinal, function});
    }
    void AddDialog(const DriverDialog& dialog) {
        m_Forms.push_back(dialog.form);
        const std::string stem = std::string("_") + dialog.form.name;
        AddExport(stem + "_start@8", Export(dialog.start));
        AddExport(stem + "_exit@8", Export(dialog.exit));
        AddExport(stem + "_exitcancel@8", Export(dialog.exitCancel));
    }

    std::deque<std::string> m_Names;
    std::vector<platform::ModuleExport> m_Exports;
    std::vector<platform::DialogTemplate> m_Forms;
};
const Module Loaded;

} // namespace

std::unique_ptr<SDKDriverBaseC> CreateDriver() { return std::make_unique<BexaDriver>(); }
