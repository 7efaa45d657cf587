// Windows without a screen: they keep what was set, and their procedures run.
#include "platform/module_exports.h"
#include "platform/reset.h"
#include "platform/screen/window.h"
#include "platform/testing.h"

#include <algorithm>
#include <memory>
#include <utility>

namespace {

using platform::Window;
using platform::With;

struct Windows {
    std::recursive_mutex lock;
    std::vector<std::unique_ptr<Window>> all; // in their order on the screen
    std::uintptr_t lastHandle = 0x7000'0000;
    HWND focus = nullptr;
    std::string debugOutput;
    std::vector<platform::HelpCall> helpCalls;
};

Windows& TheWindows() {
    static Windows& windows = *new Windows;
    return windows;
}

template <class Predicate> std::vector<HWND> WindowsThat(Predicate fits) {
    const std::lock_guard guard(TheWindows().lock);
    std::vector<HWND> found;
    for (const auto& window : TheWindows().all)
        if (fits(*window)) found.push_back(window->handle);
    return found;
}

// Of null: the windows that lie on the screen by themselves
std::vector<HWND> Children(HWND parent) {
    return WindowsThat([=](const Window& each) { return (each.IsChild() ? each.parent : nullptr) == parent; });
}

HWND Container(HWND handle) {
    return With(handle, HWND{}, [](const Window& window) { return window.IsChild() ? window.parent : nullptr; });
}

POINT Origin(HWND handle) {
    return With(handle, POINT{}, [](const Window& window) { return POINT{window.area.left, window.area.top}; });
}

} // namespace

namespace platform {

std::unique_lock<std::recursive_mutex> LockWindows() { return std::unique_lock(TheWindows().lock); }

Window* WindowOf(HWND handle) {
    for (const auto& window : TheWindows().all)
        if (window->handle == handle) return window.get();
    SetLastError(ERROR_INVALID_WINDOW_HANDLE);
    return nullptr;
}

void ResetWindows() {
    Windows& windows = TheWindows();
    const std::lock_guard guard(windows.lock);
    windows.all.clear();
    windows.focus = nullptr;
    windows.debugOutput.clear();
    windows.helpCalls.clear();
}

HWND AddWindow(HWND parent, int id, const std::string& text, RECT area, WNDPROC procedure) {
    const HWND window = CreateWindowExA(0, WC_STATICA, text.c_str(), WS_VISIBLE | (parent ? WS_CHILD : 0), area.left,
                                        area.top, area.right - area.left, area.bottom - area.top, parent,
                                        reinterpret_cast<HMENU>(id), DriverModule(), nullptr);
    if (procedure) SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(procedure));
    return window;
}

WindowOrigins Origins(HWND window) {
    return With(window, WindowOrigins{}, [](const Window& w) { return WindowOrigins{w.type, w.firstText}; });
}

std::vector<HelpCall> HelpCalls() {
    const std::lock_guard guard(TheWindows().lock);
    return TheWindows().helpCalls;
}

std::string DebugOutput() {
    const std::lock_guard guard(TheWindows().lock);
    return TheWindows().debugOutput;
}

} // namespace platform

HWND CreateWindowExA(DWORD, LPCSTR type, LPCSTR text, DWORD style, int x, int y, int width, int height, HWND parent,
                     HMENU menuOrId, HINSTANCE instance, void*) {
    if (parent && !IsWindow(parent)) return nullptr;
    const WNDPROC procedure = platform::ProcedureOfClass(type);
    if (!procedure && style & WS_CHILD) return nullptr; // any other may be the window of another program
    const POINT origin = style & WS_CHILD ? Origin(parent) : POINT{};
    auto window = std::make_unique<Window>();
    window->type = type;
    window->text = window->firstText = text ? text : "";
    window->parent = parent;
    window->id = static_cast<int>(reinterpret_cast<std::intptr_t>(menuOrId));
    window->area = {origin.x + x, origin.y + y, origin.x + x + width, origin.y + y + height};
    window->style = style;
    window->enabled = !(style & WS_DISABLED);
    window->visible = style & WS_VISIBLE;
    window->instance = instance;
    window->procedure = procedure;

    Windows& windows = TheWindows();
    const std::lock_guard guard(windows.lock);
    const HWND handle = window->handle = reinterpret_cast<HWND>(windows.lastHandle += 2);
    windows.all.insert(style & WS_CHILD ? windows.all.end() : windows.all.begin(), std::move(window)); // in front
    return handle;
}

// The windows that it owns go first, its children last.
BOOL DestroyWindow(HWND handle) {
    if (With(handle, true, [](Window& w) { return std::exchange(w.ending, true); })) return FALSE;
    for (const HWND owned : WindowsThat([=](const Window& each) { return each.parent == handle && !each.IsChild(); }))
        DestroyWindow(owned);
    SendMessageA(handle, WM_DESTROY, 0, 0);
    for (const HWND child : Children(handle)) DestroyWindow(child);
    Windows& windows = TheWindows();
    const std::lock_guard guard(windows.lock);
    if (windows.focus == handle) windows.focus = nullptr;
    std::erase_if(windows.all, [=](const auto& window) { return window->handle == handle; });
    return TRUE;
}

BOOL IsWindow(HWND window) {
    return With(window, FALSE, [](Window&) { return TRUE; });
}

BOOL IsWindowVisible(HWND window) {
    return With(window, FALSE, [](Window& w) { return w.visible && (!w.IsChild() || IsWindowVisible(w.parent)); });
}

// No window of this process is ever in front.
HWND GetActiveWindow() { return nullptr; }
HWND GetForegroundWindow() { return nullptr; }
BOOL SetForegroundWindow(HWND window) {
    const std::lock_guard guard(TheWindows().lock);
    auto& all = TheWindows().all;
    const auto found = std::ranges::find(all, window, &Window::handle);
    if (found == all.end()) return FALSE;
    if (!(*found)->IsChild()) std::rotate(all.begin(), found, found + 1);
    return TRUE;
}
DWORD GetWindowThreadProcessId(HWND window, DWORD*) {
    return With(window, DWORD{0}, [](Window& w) { return w.thread; });
}
BOOL AttachThreadInput(DWORD thread, DWORD other, BOOL) { return other != 0 && other != thread; }

HWND FindWindowA(LPCSTR type, LPCSTR text) {
    const std::lock_guard guard(TheWindows().lock);
    for (const auto& window : TheWindows().all)
        if (!window->parent && (!type || lstrcmpiA(window->type.c_str(), type) == 0) && (!text || window->text == text))
            return window->handle;
    return nullptr;
}

BOOL ShowWindow(HWND window, int command) {
    return With(window, FALSE, [=](Window& w) { return std::exchange(w.visible, command != SW_HIDE); });
}

BOOL EnableWindow(HWND window, BOOL enable) {
    return With(window, FALSE, [=](Window& w) { return !std::exchange(w.enabled, enable != FALSE); });
}

BOOL IsWindowEnabled(HWND window) {
    return With(window, FALSE, [](Window& w) { return w.enabled; });
}

HWND GetDlgItem(HWND dialog, int id) {
    if (!dialog) return nullptr;
    for (const HWND child : Children(dialog))
        if (GetWindowLongA(child, GWL_ID) == id) return child;
    return nullptr;
}

HWND GetParent(HWND window) {
    return With(window, HWND{}, [](Window& w) { return w.parent; });
}

HWND GetWindow(HWND window, UINT which) {
    if (!IsWindow(window)) return nullptr;
    const std::vector<HWND> group = Children(which == GW_CHILD ? window : Container(window));
    if (which == GW_CHILD) return group.empty() ? nullptr : group.front();
    const auto at = std::find(group.begin(), group.end(), window);
    if (which == GW_HWNDPREV) return at == group.begin() ? nullptr : *std::prev(at);
    return which != GW_HWNDNEXT || std::next(at) == group.end() ? nullptr : *std::next(at);
}

BOOL SetWindowTextA(HWND window, LPCSTR text) {
    return With(window, FALSE, [=](Window& w) {
        w.text = text ? text : "";
        w.edit = {.limit = w.edit.limit};
        return TRUE;
    });
}

int GetWindowTextLengthA(HWND window) {
    return With(window, 0, [](Window& w) { return w.text.size(); });
}

int GetWindowTextA(HWND window, LPSTR text, int size) {
    if (size > 0) *text = 0;
    return With(window, 0, [=](Window& w) { return lstrlenA(lstrcpynA(text, w.text.c_str(), size)); });
}

HWND SetFocus(HWND window) {
    auto lock = platform::LockWindows();
    const HWND before = std::exchange(TheWindows().focus, window);
    lock.unlock();
    if (before && before != window) SendMessageA(before, WM_KILLFOCUS, reinterpret_cast<WPARAM>(window), 0);
    return before;
}

HWND GetFocus() {
    const std::lock_guard guard(TheWindows().lock);
    return TheWindows().focus;
}

BOOL GetWindowRect(HWND window, RECT* area) {
    return With(window, FALSE, [=](Window& w) { return *area = w.area, TRUE; });
}

BOOL GetClientRect(HWND window, RECT* area) {
    return With(window, FALSE, [=](Window& w) {
        *area = {0, 0, w.area.right - w.area.left, w.area.bottom - w.area.top};
        return TRUE;
    });
}

int MapWindowPoints(HWND from, HWND to, POINT* points, UINT count) {
    const POINT a = from ? Origin(from) : POINT{}, b = to ? Origin(to) : POINT{};
    for (UINT i = 0; i < count; ++i) points[i] = {points[i].x + a.x - b.x, points[i].y + a.y - b.y};
    return static_cast<int>(((a.y - b.y) & 0xFFFF) << 16 | ((a.x - b.x) & 0xFFFF));
}

BOOL SetWindowPos(HWND window, HWND, int x, int y, int width, int height, UINT flags) {
    const POINT origin = Origin(Container(window));
    return With(window, FALSE, [=](Window& w) {
        SIZE size{w.area.right - w.area.left, w.area.bottom - w.area.top};
        POINT corner{w.area.left, w.area.top};
        if (!(flags & SWP_NOMOVE)) corner = {origin.x + x, origin.y + y};
        if (!(flags & SWP_NOSIZE)) size = {width, height};
        w.area = {corner.x, corner.y, corner.x + size.cx, corner.y + size.cy};
        w.visible = w.visible || flags & SWP_SHOWWINDOW;
        return TRUE;
    });
}

BOOL GetWindowPlacement(HWND window, WINDOWPLACEMENT* placement) {
    return With(window, FALSE, [=](Window& w) {
        placement->flags = 0;
        placement->showCmd = w.visible ? SW_SHOWNORMAL : SW_HIDE;
        placement->rcNormalPosition = w.area;
        return TRUE;
    });
}

HANDLE GetPropA(HWND window, LPCSTR name) {
    return With(window, HANDLE{}, [=](Window& w) {
        const auto found = w.properties.find(name);
        return found == w.properties.end() ? nullptr : found->second;
    });
}

BOOL SetPropA(HWND window, LPCSTR name, HANDLE value) {
    return With(window, FALSE, [=](Window& w) { return w.properties[name] = value, TRUE; });
}

intptr_t GetWindowLongA(HWND window, int index) {
    return With(window, intptr_t{0}, [=](Window& w) {
        switch (index) {
        case GWL_WNDPROC: return reinterpret_cast<intptr_t>(w.procedure);
        case GWL_HINSTANCE: return reinterpret_cast<intptr_t>(w.instance);
        case GWL_ID: return intptr_t{w.id};
        case GWL_STYLE: return intptr_t{static_cast<LONG>(w.style)};
        default: return intptr_t{0};
        }
    });
}

intptr_t SetWindowLongA(HWND window, int index, intptr_t value) {
    const intptr_t before = GetWindowLongA(window, index);
    return With(window, intptr_t{0}, [=](Window& w) {
        if (index == GWL_WNDPROC) w.procedure = reinterpret_cast<WNDPROC>(value);
        if (index == GWL_ID) w.id = static_cast<int>(value);
        if (index == GWL_STYLE) w.style = static_cast<DWORD>(value);
        return before;
    });
}

LRESULT CallWindowProcA(WNDPROC procedure, HWND window, UINT message, WPARAM w, LPARAM l) {
    return procedure ? procedure(window, message, w, l) : 0;
}

LRESULT SendMessageA(HWND window, UINT message, WPARAM w, LPARAM l) {
    return CallWindowProcA(reinterpret_cast<WNDPROC>(GetWindowLongA(window, GWL_WNDPROC)), window, message, w, l);
}

BOOL GetCursorPos(POINT* point) {
    *point = {0, 0};
    return TRUE;
}

HCURSOR LoadCursorA(HINSTANCE, LPCSTR) { return nullptr; }
HCURSOR SetCursor(HCURSOR) { return nullptr; }

int GetSystemMetrics(int index) {
    switch (index) {
    case SM_CXSCREEN: return 1024;
    case SM_CYSCREEN: return 768;
    case SM_CYCAPTION: return 19;
    case SM_CXBORDER:
    case SM_CYBORDER: return 1;
    case SM_CXEDGE:
    case SM_CYEDGE: return 2;
    default: return 0;
    }
}

BOOL SystemParametersInfoA(UINT action, UINT, void* value, UINT) {
    if (action == SPI_GETSCREENREADER) *static_cast<BOOL*>(value) = FALSE;
    return TRUE;
}

BOOL WinHelpA(HWND owner, LPCSTR file, UINT command, DWORD data) {
    const std::lock_guard guard(TheWindows().lock);
    TheWindows().helpCalls.push_back({owner, file ? file : "", command, data});
    return TRUE;
}

void OutputDebugStringA(LPCSTR text) {
    const std::lock_guard guard(TheWindows().lock);
    std::string& output = TheWindows().debugOutput;
    output += text;
    if (output.size() > 1 << 20) output.erase(0, output.size() / 2);
}
