// A dialog of the driver is a template and three handlers. module.cpp lists the dialogs and exports their handlers.
#pragma once
#include "driver/tagdefs/dialogs/dialog_rows.h"
#include "driver/tagdefs/dialogs/open_dialogs.h"
#include "sdklib/controls/dialog_param.h"

using Driver = SDK_DRIVERC;
struct GammaChannel;

// A function on the driver, in the form in which the module exports it
Driver& AsDriver(SDKDriverBaseC* driver);
template <int (*Function)(Driver&, HWND)> int Exported(SDKDriverBaseC* driver, HWND window) {
    return Function(AsDriver(driver), window);
}

// ---- The handlers that most dialogs have ----

// Registers the dialog, and sees to it that Cancel puts the settings back; OK too, where none are kept.
enum class KeepSettings { AfterOk, Never };
int StartSettingsDialog(Driver& driver, HWND dialog, DialogId id, KeepSettings keep = KeepSettings::AfterOk);
template <DialogId Id> int StartSettings(SDKDriverBaseC* driver, HWND dialog) {
    return StartSettingsDialog(AsDriver(driver), dialog, Id);
}
int StartPlainDialog(Driver& driver, HWND dialog, DialogId id); // only registers it
template <DialogId Id> int StartPlain(SDKDriverBaseC* driver, HWND dialog) {
    return StartPlainDialog(AsDriver(driver), dialog, Id);
}
int LetClose(SDKDriverBaseC*, HWND);              // the registry sees for itself that a dialog closes
int SpreadAndClose(SDKDriverBaseC* driver, HWND); // the user's brightness and contrast go into every window

struct DriverDialog {
    platform::DialogTemplate form;
    DialogFunction start;
    DialogFunction exit = LetClose;       // at OK; PixError::Cancelled keeps the dialog open. Null: not exported
    DialogFunction exitCancel = LetClose; // after Cancel, without a window
};

namespace dialogs {
extern const DriverDialog About, Addon, Area, Barcode, BatchSeparation, Configure, Extended, ExtendedArea, ExtendedMore,
    Filter, FilterEx, More, MoreEx, Ocr, Orientation, Set;
extern const DriverDialog AddonCounter, AddonTextCounter, PageSize, Preference; // opened by a button's function
} // namespace dialogs

int RunInnerDialog(Driver& driver, HWND parent, const DriverDialog& dialog); // modal, with the flags of the open one
int ErrorMessageBox(Driver& driver, HWND owner, int code);                   // the text of a PixError

// ---- Functions behind buttons ----
constexpr int AdjustmentButton = 1042; // SDKMaintenanceFunc: no click while the program runs
int SDKDefaultFunc(Driver& driver, HWND window);
int SDKRescanFunc(Driver& driver, HWND window);
int SDKAddPageSize(Driver& driver, HWND button);
int SDKDeletePageSize(Driver& driver, HWND button); // with Shift: all of them
int SDKCustomAutoSize(Driver& driver, HWND button);
int SDKAddPreference(Driver& driver, HWND button);
int SDKDeletePreference(Driver& driver, HWND button);
int SDKAddonCounter1(Driver& driver, HWND button);
int SDKAddonCounter2(Driver& driver, HWND button);
int SDKEndorserSpCharFunc(Driver& driver, HWND button);
int SDKGammaDlgFunc(Driver& driver, HWND window);
int SDKOpenGammaFunc(Driver& driver, HWND owner);

// From a file that the user picks: 0 or PixError::Cancelled. One that cannot be read throws and changes nothing.
int LoadGammaTable(Driver& driver, const GammaChannel& channel, HWND owner);
