// A dialog of the driver is a template and three handlers. module.cpp lists the dialogs and exports their handlers.
#pragma once
#include "driver/tagdefs/dialogs/dialog_rows.h"
#include "driver/tagdefs/dialogs/open_dialogs.h"
#include "sdklib/controls/dialog_param.h"

using Driver = SDK_DRIVERC;

// A function on the driver, in the form in which the module exports it
Driver& AsDriver(SDKDriverBaseC* driver);
template <int (*Function)(Driver&, HWND)> int Exported(SDKDriverBaseC* driver, HWND window) {
    return Function(AsDriver(driver), window);
}

// ---- The handlers that most dialogs have ----

// Registers the dialog, and sees to it that Cancel puts the settings back.
int StartSettingsDialog(Driver& driver, HWND dialog, DialogId id);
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
}

// ---- Functions behind buttons ----
int SDKDefaultFunc(Driver& driver, HWND window);
int SDKRescanFunc(Driver& driver, HWND window);
