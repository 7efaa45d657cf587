// The dialogs that a host asks for, and what an open one means for the settings
#include "KorClassLib/scoped_value.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "platform/module_exports.h"
#include "sdklib/controls/control_classes.h"
#include "sdklib/controls/dialog_param.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/setscan_ini.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"

static std::shared_ptr<SDKDialogParamC> NewDialog(SDKDriverBaseC& driver, const std::string& name, int flags,
                                                  bool modal) {
    if (!driver.m_pControlClasses) driver.m_pControlClasses = std::make_unique<SDKControlClassesC>();
    return std::make_shared<SDKDialogParamC>(driver, name, flags, modal);
}

int SDKDriverBaseC::DoModalDialog(HWND parent, const std::string& name, int flags) {
    return NewDialog(*this, name, flags, true)->Run(parent);
}
int SDKDriverBaseC::DoModelessDialog(HWND parent, const std::string& name, int flags) {
    if (m_pModelessDialog) m_pModelessDialog->Close(PixError::Cancelled); // a driver has one at a time
    const auto dialog = m_pModelessDialog = NewDialog(*this, name, flags, false);
    return dialog->Run(parent);
}

void SDKDriverBaseC::CallDialogExitCancel(const std::string& name) {
    for (const std::string& function : {name + "_exitcancel", "_" + name + "_exitcancel@8"})
        if (const auto handler = FindFunction<DialogFunction>(platform::DriverModule(), function.c_str()))
            return void(handler(this, nullptr));
}

int SDKDriverBaseC::SetDialog(HWND parent, int flags) {
    const ScopedValue scope(m_bInDialog, true);
    return DoModalDialog(parent, "SETDIALOG", flags);
}
void SDKDriverBaseC::MoreDialog(HWND parent) {
    const ScopedValue scope(m_bInDialog, true);
    DoModalDialog(parent, "MOREDIALOG");
}
void SDKDriverBaseC::AreaDialog(HWND parent, int flags) {
    const ScopedValue scope(m_bInDialog, true);
    DoModalDialog(parent, "AREADIALOG", flags);
}
void SDKDriverBaseC::AboutDialog(HWND parent) { DoModalDialog(parent, "ABOUTDIALOG"); }
int SDKDriverBaseC::ExtendedDialog(HWND parent, int flags) { return DoModelessDialog(parent, "EXTENDEDDIALOG", flags); }
int SDKDriverBaseC::WiaDialog(HWND parent, int flags) { return DoModelessDialog(parent, "WIADIALOG", flags); }

// The scanner that the user leaves selected is configured, also when it was selected at the start. Each one that he
// selects on the way is written to setscan.ini at once, which Cancel must undo.
int SDKDriverBaseC::ConfigureDialog(HWND parent) {
    SDKDebugPrint(MessageLog, "ConfigureDialog\n");
    m_DeviceList = {.built = false, .useConfigured = false};
    SDKTagBaseC* const scanner = FindTagNE(TagId::Config_1);
    const std::string chosen = scanner ? scanner->StoredText() : "";
    const std::string model = ReadSetscanText(*this, "Model"), connection = ReadSetscanText(*this, "Connection");

    const int result = DoModalDialog(parent, "CONFIGUREDIALOG", DialogFlag::SetupOnly);
    if (!scanner) return result;
    const bool isRefused = result == 0 && m_bScanning; // the host has begun a scan meanwhile, which has its connection
    if (result == 0 && !isRefused) {
        EvenIfUnkept([&] { scanner->SetAscii(scanner->GetAscii()); }); // the user was told when he selected it
    } else if (scanner->StoredText() != chosen) {
        scanner->StoreText(chosen);
        EvenIfUnkept([&] { WriteSetscanTexts(*this, {{"Model", model}, {"Connection", connection}}); });
    }
    if (isRefused) ThrowError(PixError::DriverBusy);
    return result;
}

// ---- What the settings see ----

DialogLimits SDKDriverBaseC::GetDialogLimits() const {
    if (IsSessionThread()) return m_ScanDialogLimits;
    return {.isOpen = m_hDialog != nullptr, .isModal = m_bInDialog, .flags = m_dwDialogFlags};
}
bool SDKDriverBaseC::IsSetupOnlyDialog() const { return GetDialogLimits().Asks(DialogFlag::SetupOnly); }
bool SDKDriverBaseC::TestDialogFlag1() const { return GetDialogLimits().ModalAsks(DialogFlag::BiLevelOnly); }
bool SDKDriverBaseC::TestDialogFlag10() const { return GetDialogLimits().ModalAsks(DialogFlag::StandardFormats); }
bool SDKDriverBaseC::TestModeLimitOrDialogFlag40() const {
    if (m_pModeLimitTag && (m_pModeLimitTag->GetLong(0) & m_dwImageTypeMask)) return false;
    const DialogLimits dialog = GetDialogLimits();
    return !dialog.isModal || dialog.ModalAsks(DialogFlag::Palettes);
}
