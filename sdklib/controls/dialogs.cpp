// The driver's dialogs. The module exports up to three functions for each: at its start, at OK, and after Cancel.
#include "KorClassLib/scoped_value.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "platform/module_exports.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/driver_entry.h"
#include "sdklib/localisation.h"
#include "sdklib/tag_ids.h"
#include "sdklib/tags/tag_base.h"

namespace {
constexpr char Param[] = "SDKDialogParamC";
constexpr WORD English = 1033;

using Handler = int (*)(SDKDriverBaseC*, HWND);

Handler FindHandler(const std::string& name) { return FindFunction<Handler>(platform::DriverModule(), name.c_str()); }
int CallHandler(const SDKDialogParamC& param, const char* event) {
    const Handler handler = FindHandler("_" + param.name + "_" + event + "@8");
    return handler ? handler(&param.driver, param.window) : 0;
}

// A model may have a template of its own.
std::string TemplateName(const SDKDriverBaseC& driver, const std::string& dialog) {
    const std::string ofModel = dialog + "_" + std::to_string(driver.m_nModelStringId);
    return FindResourceExA(platform::DriverModule(), RT_DIALOG, ofModel.c_str(), English) ? ofModel : dialog;
}

void Open(SDKDialogParamC& param, HWND dialog) {
    SetPropA(dialog, Param, &param);
    param.window = dialog;
    param.outerDialog = std::exchange(param.driver.m_hDialog, dialog);
    CallHandler(param, "start");
}
void Close(SDKDialogParamC& param, int result) {
    SDKDriverBaseC& driver = param.driver;
    driver.m_hDialog = param.outerDialog;
    if (param.isModal) {
        EndDialog(param.window, result);
        return;
    }
    const std::string name = param.name;
    driver.m_pModelessDialog.reset(); // with its window
    if (result == PixError::Cancelled) driver.CallDialogExitCancel(name);
}
} // namespace

LRESULT SDKDialogFunc(HWND dialog, UINT message, WPARAM w, LPARAM l) {
    auto* const param = message == WM_INITDIALOG ? reinterpret_cast<SDKDialogParamC*>(l)
                                                 : static_cast<SDKDialogParamC*>(GetPropA(dialog, Param));
    if (!param) return 0;
    try {
        if (message == WM_INITDIALOG)
            Open(*param, dialog);
        else if (message != WM_COMMAND)
            return 0;
        else if (w == IDCANCEL)
            Close(*param, PixError::Cancelled);
        else if (w == IDOK && CallHandler(*param, "exit") != PixError::Cancelled)
            Close(*param, 0); // else it stays open
    } catch (int code) {
        Close(*param, code);
    }
    return 1;
}

int SDKDriverBaseC::DoModalDialog(HWND parent, const std::string& name, int flags) {
    const LocaleContextGuard context(this);
    m_dwDialogFlags = flags;
    SDKDialogParamC param(*this, TemplateName(*this, name), true);
    int result = DialogBoxParamA(platform::DriverModule(), param.name.c_str(), parent, SDKDialogFunc,
                                 reinterpret_cast<LPARAM>(&param));
    if (result == -1) result = PixError::Software;
    if (result == PixError::Cancelled)
        CallDialogExitCancel(param.name);
    else
        ShowPixError(this, result);
    return result;
}
void SDKDriverBaseC::DoModelessDialog(HWND parent, const std::string& name, int flags) {
    const LocaleContextGuard context(this);
    m_dwDialogFlags = flags;
    m_pModelessDialog = std::make_unique<SDKDialogParamC>(*this, TemplateName(*this, name), false);
    if (!CreateDialogParamA(platform::DriverModule(), m_pModelessDialog->name.c_str(), parent, SDKDialogFunc,
                            reinterpret_cast<LPARAM>(m_pModelessDialog.get())))
        ShowPixError(this, PixError::Software);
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
int SDKDriverBaseC::ExtendedDialog(HWND parent, int flags) {
    return DoModelessDialog(parent, "EXTENDEDDIALOG", flags), 0;
}
int SDKDriverBaseC::WiaDialog(HWND parent, int flags) { return DoModelessDialog(parent, "WIADIALOG", flags), 0; }

// The scanner that the user leaves selected is configured, also when it was selected at the start.
int SDKDriverBaseC::ConfigureDialog(HWND parent) {
    SDKDebugPrint(MessageLog, "ConfigureDialog\n");
    m_DeviceList = {.built = false, .useConfigured = false};
    const int result = DoModalDialog(parent, "CONFIGUREDIALOG", 32);
    SDKTagBaseC* const connection = FindTagNE(TagId::Config_1);
    if (result == 0 && connection) connection->SetAscii(connection->GetAscii());
    return result;
}

void SDKDriverBaseC::CallDialogExitCancel(const std::string& name) {
    Handler handler = FindHandler(name + "_exitcancel");
    if (!handler) handler = FindHandler("_" + name + "_exitcancel@8");
    if (handler) handler(this, nullptr);
}
