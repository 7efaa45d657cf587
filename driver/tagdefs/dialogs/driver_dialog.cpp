#include "driver/tagdefs/dialogs/driver_dialog.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "KorClassLib/scoped_value.h"

namespace {

// The panel is told once, when all settings are there.
template <class Change> void ChangeManySettings(Driver& driver, Change change) {
    {
        const ScopedValue quiet(driver.m_lPanelUpdateEnabled, 0);
        change();
    }
    driver.SendSettingsToPanel(TagId::All);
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
    running->WhenClosed([&driver, running, keep](bool accepted) {
        if (accepted && keep == KeepSettings::AfterOk) return;
        KeepCountersInStep(driver, [&] { ChangeManySettings(driver, [&] { running->TakeBackChanges(); }); });
    });
    return 0;
}

int RunInnerDialog(Driver& driver, HWND parent, const DriverDialog& dialog) {
    return driver.DoModalDialog(parent, dialog.form.name, static_cast<int>(driver.m_dwDialogFlags));
}

int ErrorMessageBox(Driver& driver, HWND owner, int code) {
    constexpr int CaptionText = -129;
    return MessageBoxA(owner ? owner : GetActiveWindow(), driver.GetString(code).c_str(),
                       driver.GetString(CaptionText).c_str(), MB_ICONWARNING);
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
