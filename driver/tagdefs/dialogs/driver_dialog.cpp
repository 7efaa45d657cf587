#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/controls/control_base.h"
#include "sdklib/tags/tag_scopes.h"

namespace {

// The panel is told once, when all settings are there.
template <class Change> void ChangeManySettings(Driver& driver, Change change) {
    {
        const ScopedValue quiet(driver.m_lPanelUpdateEnabled, 0);
        change();
    }
    driver.SendSettingsToPanel(TagId::All);
}

// What Cancel puts back: what a settings file holds, what no host can reach, and what the dialog shows. The other tags
// are the host's, which goes on using them beside a modeless dialog. The imprinter's counters run on in the scanner.
std::vector<SDKTagBaseC*> SettingsOfUser(Driver& driver, HWND dialog) {
    const auto isShown = [&](SDKTagBaseC* tag) {
        return std::ranges::any_of(driver.m_Controls, [&](const ControlBase* control) {
            return control->m_pTag == tag && GetParent(control->m_hWindow) == dialog;
        });
    };
    const auto isSetting = [&](SDKTagBaseC* tag) {
        if (tag == &driver.EndorserIncStart || tag == &driver.EndorserIncStart2 || tag == &driver.EndorserIncStartDlg)
            return isShown(tag);
        return tag->IsSaveable() || tag->GetTagId() == 0 || tag == &driver.Compression || isShown(tag);
    };
    std::vector<SDKTagBaseC*> settings;
    for (const TagRegistryEntry& entry : driver.m_Tags)
        if (isSetting(entry.tag)) settings.push_back(entry.tag);
    return settings;
}

// One tag that fails must not leave the pushed copies of the others behind.
void ForEach(const std::vector<SDKTagBaseC*>& tags, void (SDKTagBaseC::*operation)()) {
    for (SDKTagBaseC* tag : tags) {
        try {
            (tag->*operation)();
        } catch (int) { // the host has taken the copy, or the scanner does not answer
        }
    }
}

} // namespace

Driver& AsDriver(SDKDriverBaseC* driver) { return static_cast<Driver&>(*driver); }

int StartPlainDialog(Driver& driver, HWND dialog, DialogId id) {
    driver.m_OpenDialogs.OnDialogStart(dialog, id);
    return 0;
}

int StartSettingsDialog(Driver& driver, HWND dialog, DialogId id, KeepSettings keep) {
    if (!driver.m_bDriverStarted) ThrowError(PixError::WrongState); // there are no settings
    StartPlainDialog(driver, dialog, id);
    SDKDialogParamC* const running = SDKDialogParamC::Of(dialog);
    if (!running) return 0;
    const std::vector<SDKTagBaseC*> settings = SettingsOfUser(driver, dialog);
    running->WhenClosed([&driver, settings, keep](bool accepted) {
        if (accepted && keep == KeepSettings::AfterOk) return ForEach(settings, &SDKTagBaseC::FlushValue);
        const Busy preferenceStays(driver.UserPreference, Busy::Restore); // the one that was selected fits again
        ChangeManySettings(driver, [&] { ForEach(settings, &SDKTagBaseC::RestoreValue); });
    });
    ForEach(settings, &SDKTagBaseC::SaveValue);
    return 0;
}

int RunInnerDialog(Driver& driver, HWND parent, const DriverDialog& dialog) {
    return driver.DoModalDialog(parent, dialog.form.name, static_cast<int>(driver.m_dwDialogFlags));
}

int LetClose(SDKDriverBaseC*, HWND) { return 0; }
int SpreadAndClose(SDKDriverBaseC* driver, HWND) {
    AsDriver(driver).SpreadBrightnessToWindows();
    return 0;
}

int SDKDefaultFunc(Driver& driver, HWND) {
    driver.UseOldAffects.SaveValue();
    ChangeManySettings(driver, [&] { driver.TagSetDefault(TagId::All); });
    driver.UseOldAffects.RestoreValue();
    driver.UpdateControls(true);
    return 0;
}
