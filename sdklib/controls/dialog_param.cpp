#include "sdklib/controls/dialog_param.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include "platform/module_exports.h"
#include "sdklib/controls/control_base.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/driver_base.h"
#include "sdklib/driver_entry.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

namespace {
constexpr char Property[] = "SDKDialogParamC";

// A model may have a template of its own.
std::string TemplateName(const SDKDriverBaseC& driver, const std::string& dialog) {
    const std::string ofModel = dialog + "_" + std::to_string(driver.m_nModelStringId);
    return HasDialogTemplate(ofModel) ? ofModel : dialog;
}

void TranslateWindow(SDKDriverBaseC& driver, HWND window) {
    SetWindowTextA(window, TranslateLabel(driver, WindowText(window)).c_str());
}
} // namespace

bool LeaveToDialogThread(HWND openDialog, UINT message, LPARAM l) {
    if (GetWindowThreadProcessId(openDialog, nullptr) == GetCurrentThreadId()) return false;
    PostMessageA(openDialog, message, 0, l);
    return true;
}

void RunShowingErrors(SDKDriverBaseC& driver, const std::function<void()>& work) {
    try {
        work();
    } catch (...) {
        if (const int code = CaughtError(); code != PixError::Cancelled) ShowPixError(&driver, code);
    }
}

SDKDialogParamC::SDKDialogParamC(SDKDriverBaseC& owner, const std::string& dialog, unsigned dialogFlags, bool modal)
    : driver(owner), name(TemplateName(owner, dialog)), flags(dialogFlags), isModal(modal),
      m_OpenersMark(ChangesOf::GetMark(owner)), m_Mark(owner.m_Journal.Open()) {}

// One that is still open goes with its driver, whose handlers cannot run any more.
SDKDialogParamC::~SDKDialogParamC() {
    if (m_Result || !m_hWindow) return;
    Leave();
    DestroyWindow(m_hWindow);
}

SDKDialogParamC* SDKDialogParamC::Of(HWND dialog) { return static_cast<SDKDialogParamC*>(GetPropA(dialog, Property)); }
void SDKDialogParamC::WhenClosed(std::function<void(bool)> action) { m_WhenClosed.push_back(std::move(action)); }
void SDKDialogParamC::TakeBackChanges() { ::TakeBackChanges(driver, std::exchange(m_Mark, Journal::NoMark)); }
void SDKDialogParamC::Adopt(std::unique_ptr<ControlBase> control) { m_Controls.push_back(std::move(control)); }

int SDKDialogParamC::Run(HWND parent) {
    const LocaleContextGuard context(&driver);
    const auto self = reinterpret_cast<LPARAM>(this);
    if (isModal)
        DialogBoxParamA(platform::DriverModule(), name.c_str(), parent, SDKDialogFunc, self);
    else
        CreateDialogParamA(platform::DriverModule(), name.c_str(), parent, SDKDialogFunc, self);
    if (!m_hWindow) Close(PixError::Software); // the module has no such dialog
    return m_Result.value_or(0);
}

int SDKDialogParamC::CallHandler(const char* event) {
    const std::string function = "_" + name + "_" + event + "@8";
    const auto handler = FindFunction<DialogFunction>(platform::DriverModule(), function.c_str());
    return handler ? handler(&driver, m_hWindow) : 0;
}

// The controls show their settings after the start handler, which may change them.
void SDKDialogParamC::Open(HWND window) try {
    m_hWindow = window;
    SetPropA(window, Property, this);
    driver.m_Dialogs.push_back(this);
    driver.m_hDialog = window;
    driver.m_dwDialogFlags = flags;

    TranslateWindow(driver, window);
    for (HWND child = GetWindow(window, GW_CHILD); child; child = GetWindow(child, GW_HWNDNEXT))
        if (!SendMessageA(child, ControlBase::BindMessage, 0, reinterpret_cast<LPARAM>(this)))
            TranslateWindow(driver, child);
    CallHandler("start");
    driver.UpdateControls(true);
} catch (...) {
    Close(CaughtError());
}

void SDKDialogParamC::Accept() {
    for (const auto& control : m_Controls) control->Commit();
    const int result = CallHandler("exit");
    if (result != PixError::Cancelled) return Close(result);
    driver.UpdateControls(true); // it stays open
}

// False: the window is a standard control, such as OK.
bool SDKDialogParamC::Notify(HWND control, int code) {
    const auto found = std::ranges::find(m_Controls, control, [](const auto& each) { return each->m_hWindow; });
    if (found == m_Controls.end()) return false;
    bool changed = true; // after an error too, the controls show what holds
    RunShowingErrors(driver, [&] { changed = (*found)->OnNotify(code); });
    if (changed) driver.UpdateControls(true);
    return true;
}

// Dialogs need not close in the order in which they opened: the latest of the others takes over.
void SDKDialogParamC::Leave() {
    SetPropA(m_hWindow, Property, nullptr);
    for (const auto& control : m_Controls) control->Detach();
    std::erase(driver.m_Dialogs, this);
    const SDKDialogParamC* const latest = driver.m_Dialogs.empty() ? nullptr : driver.m_Dialogs.back();
    driver.m_hDialog = latest ? latest->m_hWindow : nullptr;
    driver.m_dwDialogFlags = latest ? latest->flags : 0;
}

void SDKDialogParamC::Close(int result) {
    if (m_Result) return;
    const auto self = shared_from_this();
    m_Result = result;
    Leave();
    if (driver.m_pModelessDialog == self) driver.m_pModelessDialog.reset();
    if (isModal)
        EndDialog(m_hWindow, result);
    else
        DestroyWindow(m_hWindow);

    const ChangesOf opener(driver, m_OpenersMark);
    for (const auto& action : m_WhenClosed) RunShowingErrors(driver, [&] { action(result == 0); });
    HandOverChanges(driver, std::exchange(m_Mark, Journal::NoMark), m_OpenersMark);
    if (result == PixError::Cancelled)
        RunShowingErrors(driver, [&] { driver.CallDialogExitCancel(name); });
    else
        ShowPixError(&driver, result);
    driver.UpdateControls(true); // of the dialogs that stay
}

LRESULT SDKDialogFunc(HWND dialog, UINT message, WPARAM w, LPARAM l) {
    auto* const param = message == WM_INITDIALOG ? reinterpret_cast<SDKDialogParamC*>(l) : SDKDialogParamC::Of(dialog);
    if (!param) return FALSE;
    const auto driverStays = HoldInstance(param->driver.m_lpInstance);
    const auto dialogStays = param->shared_from_this();
    const ChangesOf changes(param->driver, param->m_Mark);
    const HWND control = reinterpret_cast<HWND>(l);
    BOOL handled = TRUE;
    RunShowingErrors(param->driver, [&] {
        switch (message) {
        case WM_INITDIALOG: return param->Open(dialog);
        case WM_DESTROY: return param->Close(PixError::Cancelled); // with the host's window, for one
        case WM_HSCROLL: return void(param->Notify(control, LOWORD(w)));
        case WM_COMMAND:
            if (param->Notify(control, HIWORD(w))) return;
            if (w == IDOK) param->Accept();
            if (w == IDCANCEL) param->Close(PixError::Cancelled);
            return;
        case SDKDialogParamC::RefreshMessage: return param->driver.UpdateControls(l != 0);
        case SDKDialogParamC::AboutMessage: return param->driver.AboutDialog(reinterpret_cast<HWND>(l));
        default: handled = FALSE;
        }
    });
    return handled;
}
