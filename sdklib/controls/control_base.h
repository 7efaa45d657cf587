// A control of a dialog. Its caption in the template says what it stands for: a tag, a function, another dialog.
#pragma once
#include "platform/windows.h"
#include <string>
#include <vector>

class SDKDriverBaseC;
class SDKTagBaseC;

class ControlBase {
public:
    // To each window of a dialog that opens, with its SDKDialogParamC. A control that comes to life answers true.
    static constexpr UINT BindMessage = WM_APP + 0x100;

    ControlBase(SDKDriverBaseC& driver, HWND window); // joins the driver's list
    ControlBase(const ControlBase&) = delete;
    virtual ~ControlBase() { Detach(); }
    void Detach(); // leaves the list

    virtual void Refresh();                               // shows what its tag says now
    virtual bool OnNotify(int /*code*/) { return false; } // the user has acted; true: settings may have changed
    virtual void Commit() {}                              // hands over what he has begun to enter
    bool IsBound() const { return m_bBound; }             // false: it stays grey, what it names does not exist

    SDKDriverBaseC& m_Driver;
    const HWND m_hWindow;
    SDKTagBaseC* m_pTag = nullptr;

protected:
    // The fields of the caption, always so many; the last one takes the rest.
    std::vector<std::string> SplitCaption(size_t count, char separator = ',') const;
    void BindTag(const std::string& name);
    void SetLabel(const std::string& english);
    LRESULT Send(UINT message, WPARAM w = 0, LPARAM l = 0) const { return SendMessageA(m_hWindow, message, w, l); }

    virtual void Show() {}
    virtual bool IsUsable();

    bool m_bBound = true;
};
