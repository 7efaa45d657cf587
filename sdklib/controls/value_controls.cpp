#include "sdklib/controls/value_controls.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/driver_base.h"
#include "sdklib/driver_entry.h"
#include "sdklib/tags/tag_base.h"
#include "sdklib/tags/tag_text.h"

// ---- Check box ----

SDKCheckBox::SDKCheckBox(SDKDriverBaseC& driver, HWND window) : ControlBase(driver, window) {
    const std::vector<std::string> fields = SplitCaption(3);
    BindTag(fields[0]);
    m_nValue = ReadNumber(fields[1]);
    SetLabel(fields[2]);
}
void SDKCheckBox::Show() { Send(BM_SETCHECK, m_pTag->GetLong(0) == m_nValue); }
bool SDKCheckBox::OnNotify(int code) {
    if (code != BN_CLICKED) return false;
    m_pTag->SetLong(0, Send(BM_GETCHECK) ? 0 : m_nValue);
    return true;
}

// ---- Combo box and slider ----

ChoiceControl::ChoiceControl(SDKDriverBaseC& driver, HWND window) : ControlBase(driver, window) {
    BindTag(WindowText(window));
    SetWindowTextA(window, "");
}

int ChoiceControl::ReadChoice() {
    m_Choice = m_pTag->GetChoice();
    const auto find = [&](const auto& value, auto valueAt) {
        for (int entry = 0; entry < m_Choice.GetCount(); ++entry)
            if ((m_Choice.*valueAt)(entry) == value) return entry;
        return -1;
    };
    switch (m_pTag->GetType()) {
    case TagType::Ascii: return find(m_pTag->GetAscii(), &Choice::GetAscii);
    case TagType::Rational: return find(m_pTag->GetRational(0), &Choice::GetRational);
    default: return find(m_pTag->GetLong(0), &Choice::GetLong);
    }
}

// By its value: two entries may read the same.
void ChoiceControl::Pick(int entry) {
    if (entry < 0 || entry >= m_Choice.GetCount()) return;
    switch (m_pTag->GetType()) {
    case TagType::Ascii: return m_pTag->SetAscii(m_Choice.GetAscii(entry));
    case TagType::Rational: return m_pTag->SetRational(0, m_Choice.GetRational(entry));
    default: return m_pTag->SetLong(0, m_Choice.GetLong(entry));
    }
}

void SDKComboBox::Show() {
    const int selected = ReadChoice();
    std::vector<std::string> entries(m_Choice.GetCount());
    for (int entry = 0; entry < m_Choice.GetCount(); ++entry)
        entries[entry] = WithoutContext(m_pTag->GetChoiceAscii(entry));
    if (entries != m_Entries) { // a list that the user has open stays open
        m_Entries = std::move(entries);
        Send(CB_RESETCONTENT);
        for (const std::string& text : m_Entries) Send(CB_ADDSTRING, 0, reinterpret_cast<LPARAM>(text.c_str()));
    }
    Send(CB_SETCURSEL, selected);
}
bool SDKComboBox::OnNotify(int code) {
    if (code != CBN_SELCHANGE) return false;
    Pick(static_cast<int>(Send(CB_GETCURSEL)));
    return true;
}

void SDKSlider::Show() {
    const int position = ReadChoice();
    Send(TBM_SETRANGEMAX, TRUE, m_Choice.GetCount() - 1);
    Send(TBM_SETPOS, TRUE, position);
}
bool SDKSlider::OnNotify(int) {
    Pick(static_cast<int>(Send(TBM_GETPOS)));
    return true;
}

// ---- Edit field ----

SDKEdit::SDKEdit(SDKDriverBaseC& driver, HWND window) : ControlBase(driver, window) {
    constexpr std::string_view Limit = "<Limit:";
    const std::vector<std::string> fields = SplitCaption(2);
    BindTag(fields[0]);
    if (fields[1].starts_with(Limit)) Send(EM_LIMITTEXT, ReadNumber(fields[1].substr(Limit.size())));
    SetWindowTextA(window, "");
}
void SDKEdit::Show() {
    if (Send(EM_GETMODIFY)) return; // the user is typing
    const std::string text = m_pTag->GetValueAscii(0);
    if (text != WindowText(m_hWindow)) SetWindowTextA(m_hWindow, text.c_str()); // which moves the caret
}
void SDKEdit::Commit() {
    if (!Send(EM_GETMODIFY)) return; // a length is shown rounded, and must not be set so
    Send(EM_SETMODIFY, FALSE);
    m_pTag->SetValueAscii(WindowText(m_hWindow));
}
bool SDKEdit::OnNotify(int code) {
    if (code != EN_KILLFOCUS) return false;
    Commit();
    return true;
}

// ---- Static text ----

SDKStatic::SDKStatic(SDKDriverBaseC& driver, HWND window) : ControlBase(driver, window) {
    const std::vector<std::string> fields = SplitCaption(2, '?');
    if (fields[0].starts_with('#')) {
        const int number = ReadNumber(fields[0].substr(1));
        SetWindowTextA(window, number == 0 ? GetFrameworkVersion() : driver.GetString(-number).c_str());
        return;
    }
    BindTag(fields[0]);
    m_bShowsValue = fields[1].empty();
    SetLabel(fields[1]);
}
void SDKStatic::Show() {
    if (m_bShowsValue) SetWindowTextA(m_hWindow, WithoutContext(m_pTag->GetValueAscii(0)).c_str());
}
