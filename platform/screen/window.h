// What the system keeps of a window; for the sources of this folder
#pragma once
#include "platform/windows.h"

#include <map>
#include <mutex>
#include <string>
#include <vector>

namespace platform {

struct Window {
    HWND handle = nullptr; // never given out twice
    std::string type, text, firstText;
    HWND parent = nullptr; // of a window that is no child: its owner
    int id = 0;
    DWORD thread = GetCurrentThreadId(); // that has made it
    RECT area{};                         // on the screen
    DWORD style = 0;
    bool enabled = true, visible = false, ending = false;
    HINSTANCE instance = nullptr;
    WNDPROC procedure = nullptr;
    std::map<std::string, HANDLE> properties;

    // Of the standard controls
    struct {
        std::size_t limit = 30'000, from = 0, to = 0; // from, to: the selection, or the caret
        bool modified = false;
    } edit;
    struct {
        std::vector<std::string> entries;
        int selected = CB_ERR;
    } list;
    struct {
        int position = 0, last = 100;
    } track;
    bool checked = false;
    HICON icon = nullptr;

    bool IsChild() const { return style & WS_CHILD; }
};

// The lock is never held while a window's procedure runs.
std::unique_lock<std::recursive_mutex> LockWindows();
Window* WindowOf(HWND handle); // under the lock; null: there is no such window

// Answers `missing` when there is no such window.
template <class Result, class Action> Result With(HWND handle, Result missing, Action action) {
    const auto guard = LockWindows();
    Window* const window = WindowOf(handle);
    return window ? static_cast<Result>(action(*window)) : missing;
}

WNDPROC ProcedureOfClass(LPCSTR type); // null: there is no such class

} // namespace platform
