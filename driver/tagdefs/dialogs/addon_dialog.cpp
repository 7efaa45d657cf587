// What the imprinter prints on the paper and the add-on into the image, where, and how its counters run
#include "driver/tagdefs/dialogs/addon_dialog.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/localisation.h"

using namespace rows;

// clang-format off
static constexpr std::array Items{
    Check("EndorserPrintType,1,&Imprinter"),
    Check("EndorserAddonEnable,1,&Addon"),
    Text("EndorserStringEx?&Text :"),           Field(EndorserTextField),
    Calls("SDKEndorserSpCharFunc,Specia&l,EndorserStringEx"),
    Text("EndorserXOffset?&X Offset :"),        Edit("EndorserXOffset,<Limit:3>"),  Label("(0-300 mm)"),
    Text("EndorserYOffset?&Y Offset :"),        Edit("EndorserYOffset,<Limit:3>"),  Label("(0-500 mm)"),
    Text("EndorserOrientation?&Orientation :"), Combo("EndorserOrientation"),
    Text("EndorserTiming?Ti&ming :"),           Combo("EndorserTiming"),
    Text("EndorserAddonType?Addon Ty&pe :"),    Combo("EndorserAddonType"),
    Check("EndorserSmallFont,1,&Small Font"),
    Text("EndorserIncStart?First Counter :"),   Text("EndorserIncStart"),
    Calls("SDKAddonCounter1,&Change...,EndorserIncStart"),
    Text("EndorserIncStart2?Second Counter :"), Text("EndorserIncStart2"),
    Calls("SDKAddonCounter2,Cha&nge...,EndorserIncStart2"),
    Ok, Cancel, Help};
// clang-format on

void EnableEndorserTextControls(Driver& driver) {
    if (driver.IsScanThread()) return; // its settings are not those that the user sees
    for (int slot = 0; slot < OpenDialogRegistry::GetCount(); ++slot)
        if (const HWND field = GetDlgItem(driver.m_OpenDialogs.GetWindow(slot), EndorserTextField))
            EnableWindow(field, driver.EndorserEnable != 0);
}

static int Start(Driver& driver, HWND dialog) {
    StartSettingsDialog(driver, dialog, DialogId::Addon);
    const HWND field = GetDlgItem(dialog, EndorserTextField);
    const std::string text = driver.EndorserString;
    SendMessageA(field, EM_LIMITTEXT, 2 * EndorserStringC::MaxScannerLength, 0); // tokens are longer than their bytes
    SetWindowTextA(field, text.c_str());
    SendMessageA(field, EM_SETSEL, text.size(), static_cast<LPARAM>(text.size()));
    EnableEndorserTextControls(driver);
    return 0;
}

static int Accept(Driver& driver, HWND dialog) {
    const HWND field = GetDlgItem(dialog, EndorserTextField);
    const std::string text = WindowText(field);
    const int first = driver.EndorserIncStart, second = driver.EndorserIncStart2;
    if (const ImprinterText printed = driver.EndorserString.ToScannerString(text, first, second); printed.HasFailed()) {
        MessageBoxA(GetActiveWindow(), Translate(&driver, printed.GetMessage()).c_str(), nullptr, MB_ICONWARNING);
        SetFocus(field);
        return PixError::Cancelled;
    }
    driver.EndorserString = text;
    if (const int code = driver.SetEndorserCounters(first, second)) ErrorMessageBox(driver, dialog, code);
    return 0;
}

constinit const DriverDialog dialogs::Addon{
    {"ADDONDIALOG", "Imprinter/Addon Dialog", Items}, Exported<Start>, Exported<Accept>};
