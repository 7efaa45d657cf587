// One dialog of the driver while it is open. The module exports up to three functions for each: at its start, at OK,
// and after Cancel. Dialogs and their controls live on the host's thread.
#pragma once
#include "platform/windows.h"
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

class ControlBase;
class SDKDriverBaseC;

// A dialog's handler, or the function behind a button
using DialogFunction = int (*)(SDKDriverBaseC* driver, HWND window);

// Shared, because a dialog may be closed while one of its controls is at work.
class SDKDialogParamC : public std::enable_shared_from_this<SDKDialogParamC> {
public:
    // What other threads ask of a dialog, see LeaveToDialogThread
    static constexpr UINT RefreshMessage = WM_APP + 0x101; // lparam: the reason of UpdateControls
    static constexpr UINT AboutMessage = WM_APP + 0x102;   // lparam: the owner of the box

    SDKDialogParamC(SDKDriverBaseC& owner, const std::string& dialog, unsigned dialogFlags, bool modal);
    SDKDialogParamC(const SDKDialogParamC&) = delete;
    ~SDKDialogParamC();
    static SDKDialogParamC* Of(HWND dialog); // null: no open dialog of the driver

    int Run(HWND parent); // the result of a modal dialog; of another one 0, or why it did not open
    void Close(int result);
    void WhenClosed(std::function<void(bool accepted)> action); // before the handler of Cancel, in the order given
    void TakeBackChanges(); // of settings that were made in it; without this they stay
    void Adopt(std::unique_ptr<ControlBase> control);

    SDKDriverBaseC& driver;
    const std::string name; // of its template, which also names its handlers
    const unsigned flags;   // DialogFlag
    const bool isModal;

private:
    friend LRESULT SDKDialogFunc(HWND, UINT, WPARAM, LPARAM);
    void Open(HWND window);
    void Accept();
    void Leave();
    bool Notify(HWND control, int code);
    int CallHandler(const char* event);

    HWND m_hWindow = nullptr;
    std::optional<int> m_Result; // once it is closed
    const int m_OpenersMark;     // in the journal: of the dialog around it
    int m_Mark;
    std::vector<std::unique_ptr<ControlBase>> m_Controls;
    std::vector<std::function<void(bool)>> m_WhenClosed;
};

LRESULT SDKDialogFunc(HWND dialog, UINT message, WPARAM w, LPARAM l); // the procedure of every dialog

// Only the thread of the open dialogs touches them. True: that is another one, which gets the message in its own time.
bool LeaveToDialogThread(HWND openDialog, UINT message, LPARAM l);

// No error may leave a window's procedure: the user is shown it, unless it only says that he has cancelled.
void RunShowingErrors(SDKDriverBaseC& driver, const std::function<void()>& work);
