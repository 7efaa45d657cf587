// The user saves all settings under a name, or deletes such a preference
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "driver/tagdefs/dialogs/entry_prompts.h"
#include "KorClassLib/named_entries.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/localisation.h"

using namespace rows;

namespace {

constexpr char Caption[] = "Save User Preference";
constexpr int NameField = 1064;

// clang-format off
constexpr std::array Items{
    At({  9,  7, 184,  8}, Label("&Save user preference as :")),
    At({  9, 18, 222, 13}, Field(NameField)),
    At({127, 36,  50, 14}, Ok),
    At({181, 36,  50, 14}, Cancel)};
// clang-format on

int Start(Driver& driver, HWND dialog) {
    SendMessageA(GetDlgItem(dialog, NameField), EM_LIMITTEXT, LongestEntryName, 0);
    return StartPlainDialog(driver, dialog, DialogId::None);
}

// The stored name that a user takes for the same one; empty: none
std::string FindNamesake(Driver& driver, const std::string& name) {
    const Choice stored = driver.UserPreference.GetChoice();
    for (const SDKChoiceAsciiEntryC& entry : stored.texts)
        if (CompareStringA(LOCALE_USER_DEFAULT, NORM_IGNORECASE | NORM_IGNOREWIDTH, entry.text.c_str(), -1,
                           name.c_str(), -1) == CSTR_EQUAL)
            return entry.text;
    return "";
}

bool Delete(Driver& driver, HWND owner, const std::string& name) {
    const int code = driver.UserPreference.DeletePreference(name);
    if (code != 0)
        Warn(driver, owner, TranslateFormat(&driver, "Could not delete the specified setting. (Code %d)", code));
    return code == 0;
}

int Accept(Driver& driver, HWND dialog) {
    const std::string name = TidyEntryName(WindowText(GetDlgItem(dialog, NameField)));
    if (!NamedEntries::IsName(name)) return RefuseName(driver, Caption);
    const std::string old = FindNamesake(driver, name);
    const std::string question =
        TranslateFormat(&driver, "The '%s' setting already exists.\n\nDo you want to overwrite it?", name.c_str());
    if (!old.empty() && !Confirm(driver, GetActiveWindow(), question, Caption)) return PixError::Cancelled;

    if (const int code = driver.UserPreference.SavePreference(name)) {
        Warn(driver, GetActiveWindow(), TranslateFormat(&driver, "Could not save user preference. (Code %d)", code),
             Caption);
        return 0;
    }
    // In characters of another width it is another key, which goes only now that the new one is safe.
    if (!old.empty() && lstrcmpiA(old.c_str(), name.c_str()) != 0) Delete(driver, GetActiveWindow(), old);
    driver.UserPreference.Select(name);
    return 0;
}

} // namespace

int SDKAddPreference(Driver& driver, HWND button) {
    RunInnerDialog(driver, driver.m_hDialog, dialogs::Preference);
    if (!driver.AddUserPreferenceEnabled.IsEnabled()) PassFocusOn(driver, button, GW_HWNDNEXT);
    return 0;
}

int SDKDeletePreference(Driver& driver, HWND button) {
    UserPreferenceC& preference = driver.UserPreference;
    const std::string name = preference.GetAscii();
    if (name.empty() || preference.GetChoice().GetCount() <= 1) return 0;
    if (ConfirmDeletion(driver, GetParent(button), name, "Confirm User Preference Deletion") &&
        Delete(driver, button, name))
        preference.OnSettingChanged();
    PassFocusOn(driver, button, GW_HWNDPREV);
    return 0;
}

constinit const DriverDialog dialogs::Preference{
    {"PREFERENCEDIALOG", Caption, Items, {240, 55}}, Exported<Start>, Exported<Accept>};
