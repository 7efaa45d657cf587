#include "sdklib/controls/control_classes.h"
#include "platform/module_exports.h"
#include "sdklib/controls/action_controls.h"
#include "sdklib/controls/control_names.h"
#include "sdklib/controls/value_controls.h"
#include <mutex>

namespace {

// A control is a standard one that has an object behind it. Its dialog owns the object and tells it what the user does.
template <class Control, const char* Standard> LRESULT ControlProc(HWND window, UINT message, WPARAM w, LPARAM l) {
    if (message == ControlBase::BindMessage) {
        auto& dialog = *reinterpret_cast<SDKDialogParamC*>(l);
        dialog.Adopt(std::make_unique<Control>(dialog.driver, window));
        return TRUE;
    }
    if (message == WM_TIMER)
        return SendMessageA(GetParent(window), WM_COMMAND, MAKEWPARAM(GetWindowLongA(window, GWL_ID), 0),
                            reinterpret_cast<LPARAM>(window));
    WNDCLASSA standard{};
    GetClassInfoA(nullptr, Standard, &standard);
    return CallWindowProcA(standard.lpfnWndProc, window, message, w, l);
}

// No template of this module has such a control: it holds its place and does nothing.
constexpr WNDPROC Idle = ControlProc<ControlBase, WC_STATICA>;
constexpr WNDPROC Slider = ControlProc<SDKSlider, TRACKBAR_CLASSA>;

struct Registrar {
    const char* name;
    WNDPROC procedure;
};
constexpr Registrar Classes[] = {
    {ControlClass::CheckBox, ControlProc<SDKCheckBox, WC_BUTTONA>},
    {ControlClass::ComboBox, ControlProc<SDKComboBox, WC_COMBOBOXA>},
    {ControlClass::Edit, ControlProc<SDKEdit, WC_EDITA>},
    {ControlClass::HScroll, Slider},
    {"SDKPreview", Idle}, // with its two rulers
    {"SDKHRuler", Idle},
    {"SDKVRuler", Idle},
    {"SDKPushButton", Idle},
    {ControlClass::PushDlg, ControlProc<SDKPushDlg, WC_BUTTONA>},
    {ControlClass::PushFunc, ControlProc<SDKPushFunc, WC_BUTTONA>},
    {"SDKRadio", Idle},
    {ControlClass::Static, ControlProc<SDKStatic, WC_STATICA>},
    {"SDKVScroll", Idle},
    {ControlClass::Timer, ControlProc<SDKTimer, WC_STATICA>},
    {ControlClass::PreviewButton, ControlProc<SDKPreviewButton, WC_BUTTONA>},
    {"SDKIcon", Idle},
    {"SDKCertified", Idle},
    {"SDKAnimate", Idle},
    {ControlClass::HSlider, Slider},
    {"SDKListBox", Idle},
    {"SDKHotLink", Idle},
};

std::mutex g_Lock;
int g_nUsers = 0;

} // namespace

SDKControlClassesC::SDKControlClassesC() {
    const std::lock_guard lock(g_Lock);
    if (g_nUsers++ > 0) return;
    for (const Registrar& each : Classes) {
        const WNDCLASSA type{each.procedure, platform::DriverModule(), each.name};
        RegisterClassA(&type);
    }
}

SDKControlClassesC::~SDKControlClassesC() {
    const std::lock_guard lock(g_Lock);
    if (--g_nUsers > 0) return;
    for (size_t i = std::size(Classes); i-- > 0;) UnregisterClassA(Classes[i].name, platform::DriverModule());
}

void UnregisterAnimateCtrlClass() { UnregisterClassA("PixAnimateCtrlNew", platform::DriverModule()); }
