#include "driver/tagdefs/dialogs/dialog_subclass.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/gamma_curve.h"
#include "sdklib/controls/dialog_param.h"
#include "sdklib/controls/window_helpers.h"
#include <algorithm>

static constexpr char PreviousProc[] = "KorPrevWndProc", OwningDriver[] = "KorDriver"; // properties of the window

// A square whose inside divides into four equal columns and rows
static void SquareCurveControl(HWND control) {
    RECT area{};
    if (!GetClientRect(control, &area)) return;
    const int side = (std::min(area.right, area.bottom) + 1 - 5) / 4 * 4 + 6;
    SetWindowPos(control, nullptr, 0, 0, side, side, SWP_NOMOVE | SWP_NOZORDER);
}

void PrepareDialogWindow(Driver& driver, HWND window) {
    SquareCurveControl(GetDlgItem(window, GammaCurveControl));
    if (IsWindowOptionOn("SetWndProc")) {
        const intptr_t previous = SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(DialogSubclassProc));
        SetPropA(window, PreviousProc, reinterpret_cast<HANDLE>(previous));
        SetPropA(window, OwningDriver, &driver);
        WriteDriverLogF("hwnd=0x%08zx, PrevWndProc=0x%08zx", reinterpret_cast<size_t>(window), size_t(previous));
    }
    if (driver.m_HostAppInfo.bNoDialogClose) DeleteMenu(GetSystemMenu(window, FALSE), SC_CLOSE, MF_BYCOMMAND);
}

LRESULT DialogSubclassProc(HWND window, UINT message, WPARAM w, LPARAM l) {
    Driver& driver = *static_cast<Driver*>(GetPropA(window, OwningDriver));
    bool isDone = false;
    RunShowingErrors(driver, [&] { isDone = HandleCurveMessage(driver, window, message, w, l); });
    if (isDone) return 0;
    switch (message) {
    case WM_CLOSE: // the system makes Cancel of it, unless that is grey as during an adjustment
        if (driver.m_HostAppInfo.bNoDialogClose) return 0;
        break;
    case WM_COMMAND:
        if (LOWORD(w) == IDOK && driver.m_OpenDialogs.GetDialogId(window) == DialogId::Extended)
            RunShowingErrors(driver, [&] { driver.SpreadBrightnessToWindows(); });
        break;
    }
    return CallWindowProcA(reinterpret_cast<WNDPROC>(GetPropA(window, PreviousProc)), window, message, w, l);
}
