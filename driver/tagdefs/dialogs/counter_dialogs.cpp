// The imprinter's counters, and the menu of the tokens that its text may hold
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/addon_dialog.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "sdklib/localisation.h"
#include <algorithm>
#include <memory>

using namespace rows;

namespace {

// clang-format off
constexpr std::array CounterItems{
    Label("&Start Value :"),        Edit("EndorserIncStartDlg,<Limit:9>", 1026),    Label("(0-999999999)"),
    Label("&Increment :"),          Edit("EndorserIncStepDlg,<Limit:3>", 1023),     Label("(0-255)"),
    Label("Incre&ment Trigger :"),  Combo("EndorserIncReasonDlg", 1005),
    Label("&Reset Value :"),        Edit("EndorserIncRestartDlg,<Limit:3>", 1024),  Label("(0-255)"),
    Label("Reset Tri&gger :"),      Combo("EndorserResetReasonDlg", 1006),
    Ok, Cancel};

constexpr std::array LengthItems{
    Group("Number of characters"),
    Label("First Counter :"),       Edit("EndorserCounterLength,<Limit:1>"),        Label("(1-9)"),
    Label("Second Counter :"),      Edit("EndorserCounterLength2,<Limit:1>"),       Label("(1-9)"),
    Ok, Cancel};

struct SpecialCharacter {
    const char* english;
    const char* token; // the user is asked for a number of characters for each "#"
};
constexpr SpecialCharacter SpecialCharacters[] = {
    {"Single counter",                           "<C>"},
    {"Double counter",                           "<CC>"},
    {"Single counter with number of characters", "<C#>"},
    {"Double counter with number of characters", "<C#C#>"},
    {"Current time",                             "<TIME>"},
    {"Date (Month/Day/Year)",                    "<MDY>"},
    {"Date (Day/Month/Year)",                    "<DMY>"},
    {"Date (Year/Month/Day)",                    "<YMD>"},
    {"Up arrow",                                 "<U>"},
    {"Down arrow",                               "<D>"},
    {"Left arrow",                               "<L>"},
    {"Right arrow",                              "<R>"}};
// clang-format on

// ---- The menu ----

// Empty: he has chosen none
std::string AskForToken(Driver& driver, HMENU menu, HWND button) {
    constexpr UINT FirstCommand = 100;
    UINT count = 0;
    for (const SpecialCharacter& each : SpecialCharacters) {
        std::string text = Translate(&driver, each.english);
        MENUITEMINFOA item{};
        item.cbSize = sizeof item;
        item.fMask = MIIM_ID | MIIM_TYPE;
        item.fType = MFT_STRING;
        item.wID = FirstCommand + count;
        item.dwTypeData = text.data();
        InsertMenuItemA(menu, count++, TRUE, &item);
    }
    RECT area{};
    GetWindowRect(button, &area);
    SetForegroundWindow(button); // with the empty message, this lets a click beside the menu close it
    const UINT command = TrackPopupMenu(menu, TPM_RIGHTALIGN | TPM_RETURNCMD | TPM_NONOTIFY, area.right, area.bottom, 0,
                                        button, nullptr);
    PostMessageA(button, WM_NULL, 0, 0);
    return command >= FirstCommand && command < FirstCommand + count ? SpecialCharacters[command - FirstCommand].token
                                                                     : "";
}

// False: he has cancelled. Of two counters the second one is printed first.
bool AskForLengths(Driver& driver, HWND dialog, std::string& token) {
    const auto count = std::ranges::count(token, '#');
    if (count == 0) return true;
    driver.m_bTwoCounterLengths = count > 1;
    driver.EndorserCounterLength.SetDefault();
    driver.EndorserCounterLength2.SetDefault();
    if (RunInnerDialog(driver, dialog, dialogs::AddonTextCounter) != 0) return false;
    const auto fill = [&](int length) { token[token.find('#')] = std::to_string(length).front(); };
    if (count > 1) fill(driver.EndorserCounterLength2);
    fill(driver.EndorserCounterLength);
    return true;
}

// ---- The dialog of one counter ----

int StartCounter(Driver& driver, HWND dialog) {
    const int counter = driver.EndorserCounterIndex;
    if (counter == 1 || counter == 2)
        SetWindowTextA(dialog, Translate(&driver, counter == 1 ? "First Counter" : "Second Counter").c_str());
    return StartSettingsDialog(driver, dialog, DialogId::AddonCounter);
}

int EditCounter(Driver& driver, HWND button, int counter) {
    driver.EndorserCounterIndex = counter;
    RunInnerDialog(driver, button, dialogs::AddonCounter);
    return 0;
}

} // namespace

int SDKEndorserSpCharFunc(Driver& driver, HWND button) {
    const std::unique_ptr<std::remove_pointer_t<HMENU>, BOOL (*)(HMENU)> menu(CreatePopupMenu(), DestroyMenu);
    if (!menu) return PixError::Software;
    const HWND dialog = GetParent(button);
    std::string token = AskForToken(driver, menu.get(), button);
    if (!token.empty() && AskForLengths(driver, dialog, token))
        SendMessageA(GetDlgItem(dialog, EndorserTextField), EM_REPLACESEL, TRUE,
                     reinterpret_cast<LPARAM>(token.c_str()));
    return 0;
}

int SDKAddonCounter1(Driver& driver, HWND button) { return EditCounter(driver, button, 1); }
int SDKAddonCounter2(Driver& driver, HWND button) { return EditCounter(driver, button, 2); }

constinit const DriverDialog dialogs::AddonCounter{{"ADDONCOUNTERDIALOG", "Counter", CounterItems},
                                                   Exported<StartCounter>};
constinit const DriverDialog dialogs::AddonTextCounter{
    {"ADDONTEXT_COUNTERDIALOG", "Imprinter/Addon Dialog", LengthItems}, StartPlain<DialogId::AddonTextCounter>};
