// Page size and scan area, for either main dialog
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"

using namespace rows;

// clang-format off
static constexpr std::array Items{
    Text("PageSizeEx?&Page Size :"),    Combo("PageSizeEx"),
    Calls("SDKAddPageSize,Custom...,AddPageSizeEnabled", 1053),
    Calls("SDKDeletePageSize,Delete,DeletePageSizeEnabled", 1051),
    Text("XPositionInch?Le&ft :"),      Edit("XPositionInch"),
    Text("YPositionInch?&Top :"),       Edit("YPositionInch"),
    Text("ImageWidthInch?&Width :"),    Edit("ImageWidthInch"),
    Text("ImageLengthInch?&Length :"),  Edit("ImageLengthInch"),
    Label("&Unit :"),                   Combo("Units"),
    Preview, Ok, Cancel, Help};
// clang-format on

// A preview is scanned while the main dialog is still open, with the brightness that it shows.
static int StartExtended(Driver& driver, HWND dialog) {
    StartSettingsDialog(driver, dialog, DialogId::ExtendedArea);
    driver.SpreadBrightnessToWindows();
    return 0;
}

constinit const DriverDialog dialogs::Area{{"AREADIALOG", "Scan Area", Items}, StartSettings<DialogId::Area>};
constinit const DriverDialog dialogs::ExtendedArea{{"EXTENDEDAREADIALOG", "Scan Area", Items}, Exported<StartExtended>};
