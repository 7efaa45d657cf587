#include "sdklib/controls/control_base.h"
#include "sdklib/controls/locked_control.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"
#include "sdklib/tags/tag_base.h"

ControlBase::ControlBase(SDKDriverBaseC& driver, HWND window) : m_Driver(driver), m_hWindow(window) {
    driver.m_Controls.push_back(this);
}
void ControlBase::Detach() { std::erase(m_Driver.m_Controls, this); }

std::vector<std::string> ControlBase::SplitCaption(size_t count, char separator) const {
    std::vector<std::string> fields{WindowText(m_hWindow)};
    for (size_t at; fields.size() < count && (at = fields.back().find(separator)) != std::string::npos;) {
        std::string rest = fields.back().substr(at + 1);
        fields.back().resize(at);
        fields.push_back(std::move(rest));
    }
    fields.resize(count);
    return fields;
}

void ControlBase::BindTag(const std::string& name) {
    m_pTag = m_Driver.FindTagByNameNE(name);
    if (!m_pTag) m_bBound = false;
}
void ControlBase::SetLabel(const std::string& english) {
    SetWindowTextA(m_hWindow, TranslateLabel(m_Driver, english).c_str());
}

bool ControlBase::IsUsable() { return !m_pTag || (m_pTag->IsEnabled() && !m_pTag->IsLockedByWindow()); }

// Some tags ask the scanner. One that gets no answer greys its control, and the dialog goes on.
void ControlBase::Refresh() {
    bool usable = false;
    try {
        if (m_bBound) Show();
        usable = m_bBound && IsUsable();
    } catch (int code) {
        SDKDebugPrint(GeneralLog, "The control of %s cannot be shown: %d\n", m_pTag ? m_pTag->GetName() : "", code);
    }
    EnableWindow(m_hWindow, usable && !IsControlLocked(m_hWindow));
}
