#include "sdklib/controls/action_controls.h"
#include "KorClassLib/shared_library.h"
#include "platform/module_exports.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/driver_base.h"
#include "sdklib/tags/tag_base.h"
#include "sdklib/tags/tag_text.h"

// ---- Buttons for a function or a dialog ----

TargetButton::TargetButton(SDKDriverBaseC& driver, HWND window) : ControlBase(driver, window) {
    const std::vector<std::string> fields = SplitCaption(3);
    m_Target = fields[0];
    SetLabel(fields[1]);
    if (!fields[2].empty()) BindTag(fields[2]);
}
bool TargetButton::IsUsable() { return !m_pTag || m_pTag->IsEnabled(); }
bool TargetButton::OnNotify(int code) {
    if (code != BN_CLICKED) return false;
    Press();
    return true;
}

SDKPushFunc::SDKPushFunc(SDKDriverBaseC& driver, HWND window) : TargetButton(driver, window) {
    const auto find = [](const std::string& name) {
        return FindFunction<DialogFunction>(platform::DriverModule(), name.c_str());
    };
    m_Function = find(m_Target);
    if (!m_Function) m_Function = find("_" + m_Target + "@8");
    if (!m_Function) m_bBound = false;
}

SDKPushDlg::SDKPushDlg(SDKDriverBaseC& driver, HWND window) : TargetButton(driver, window) {
    if (!HasDialogTemplate(m_Target)) m_bBound = false;
}
void SDKPushDlg::Press() { m_Driver.DoModalDialog(GetParent(m_hWindow), m_Target, m_Driver.m_dwDialogFlags); }

// ---- Preview ----

SDKPreviewButton::SDKPreviewButton(SDKDriverBaseC& driver, HWND window)
    : ControlBase(driver, window), m_pCallback(driver.FindTagByNameNE("PreviewCallback")) {
    SetLabel(WindowText(window));
}
bool SDKPreviewButton::IsUsable() { return m_pCallback && m_pCallback->GetAddress() && !m_Driver.IsSetupOnlyDialog(); }
bool SDKPreviewButton::OnNotify(int code) {
    if (code != BN_CLICKED || !IsUsable()) return false;
    reinterpret_cast<int (*)()>(m_pCallback->GetAddress())();
    return true;
}

// ---- Timer ----

SDKTimer::SDKTimer(SDKDriverBaseC& driver, HWND window)
    : ControlBase(driver, window), m_nPeriod(ReadNumber(WindowText(window))) {}

// Some tags ask the scanner, which is left in peace while it works.
void SDKTimer::Show() {
    constexpr int WhileBusy = 10'000;
    const bool busy = m_Driver.m_bScanning || ValueOf(m_Driver.FindTagByNameNE("DisableTimer"), 0) != 0;
    const int period = busy ? WhileBusy : m_nPeriod;
    if (std::exchange(m_nRunning, period) != period) SetTimer(m_hWindow, 1, period, nullptr);
}
