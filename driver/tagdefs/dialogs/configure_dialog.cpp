// Chooses the scanner that the driver works with. It opens before the driver has started, too.
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

// clang-format off
static constexpr std::array Items{
    Label("&Scanner :"), Combo("Config_1"), Calls("SDKRescanFunc,&Rescan"),
    Ok, Cancel};
// clang-format on

constinit const DriverDialog dialogs::Configure{{"CONFIGUREDIALOG", "Scanner Selection", Items},
                                                StartPlain<DialogId::Configure>};

int SDKRescanFunc(Driver& driver, HWND) {
    driver.Rescan.SetLong(0, 1);
    return 0;
}
