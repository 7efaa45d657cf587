// The classes of windows: the system's standard controls, and those that a module registers.
#include "platform/screen/window.h"

#include <algorithm>

namespace {

using platform::Window;
using platform::With;

void TellParent(HWND control, WORD code) {
    SendMessageA(GetParent(control), WM_COMMAND, MAKEWPARAM(GetWindowLongA(control, GWL_ID), code),
                 reinterpret_cast<LPARAM>(control));
}

LRESULT StaticProcedure(HWND handle, UINT message, WPARAM w, LPARAM) {
    return With(handle, LRESULT{0}, [&](Window& window) {
        if (message == STM_SETICON) window.icon = reinterpret_cast<HICON>(w);
        return message == STM_GETICON ? reinterpret_cast<LRESULT>(window.icon) : 0;
    });
}

// A check box does not tick itself: who is told of the click does.
LRESULT ButtonProcedure(HWND handle, UINT message, WPARAM w, LPARAM) {
    if (message == BM_CLICK && IsWindowEnabled(handle)) TellParent(handle, BN_CLICKED);
    return With(handle, LRESULT{0}, [&](Window& window) {
        if (message == BM_SETCHECK) window.checked = w != 0;
        return message == BM_GETCHECK && window.checked;
    });
}

void ReplaceSelection(Window& window, std::string_view text) {
    auto& edit = window.edit;
    const std::size_t kept = window.text.size() - (edit.to - edit.from);
    text = text.substr(0, edit.limit - std::min(kept, edit.limit));
    window.text.replace(edit.from, edit.to - edit.from, text);
    edit.to = edit.from += text.size();
    edit.modified = true;
}

LRESULT EditProcedure(HWND handle, UINT message, WPARAM w, LPARAM l) {
    if (message == WM_KILLFOCUS) TellParent(handle, EN_KILLFOCUS);
    return With(handle, LRESULT{0}, [&](Window& window) {
        auto& edit = window.edit;
        switch (message) {
        case EM_LIMITTEXT: edit.limit = w; break;
        case EM_SETSEL: // -1 lies behind the end
            edit.to = std::min(static_cast<std::size_t>(l), window.text.size());
            edit.from = std::min<std::size_t>(w, edit.to);
            break;
        case EM_REPLACESEL: ReplaceSelection(window, reinterpret_cast<LPCSTR>(l)); break;
        case EM_SETMODIFY: edit.modified = w != 0; break;
        case EM_GETMODIFY: return edit.modified;
        }
        return false;
    });
}

LRESULT ListProcedure(HWND handle, UINT message, WPARAM w, LPARAM l) {
    return With(handle, LRESULT{0}, [&](Window& window) -> LRESULT {
        auto& [entries, selected] = window.list;
        const bool isEntry = w < entries.size();
        switch (message) {
        case CB_ADDSTRING: return entries.emplace_back(reinterpret_cast<LPCSTR>(l)), std::ssize(entries) - 1;
        case CB_GETCOUNT: return std::ssize(entries);
        case CB_GETLBTEXTLEN: return isEntry ? std::ssize(entries[w]) : CB_ERR;
        case CB_GETLBTEXT: return isEntry ? lstrlenA(lstrcpyA(reinterpret_cast<LPSTR>(l), entries[w].c_str())) : CB_ERR;
        case CB_GETCURSEL: return selected;
        case CB_SETCURSEL:
            window.text = isEntry ? entries[w] : "";
            return selected = isEntry ? static_cast<int>(w) : CB_ERR;
        case CB_RESETCONTENT:
            window.list = {};
            window.text.clear();
            return 0;
        default: return 0;
        }
    });
}

LRESULT TrackProcedure(HWND handle, UINT message, WPARAM, LPARAM l) {
    return With(handle, LRESULT{0}, [&](Window& window) {
        auto& [position, last] = window.track;
        if (message == TBM_SETRANGEMAX) last = std::max(static_cast<int>(l), 0);
        position = std::clamp(message == TBM_SETPOS ? static_cast<int>(l) : position, 0, last);
        return message == TBM_GETPOS ? position : 0;
    });
}

struct WindowClass {
    std::string name;
    WNDPROC procedure;
};

std::vector<WindowClass> StandardClasses() {
    return {{WC_STATICA, StaticProcedure},
            {WC_BUTTONA, ButtonProcedure},
            {WC_EDITA, EditProcedure},
            {WC_COMBOBOXA, ListProcedure},
            {TRACKBAR_CLASSA, TrackProcedure}};
}

// Guarded by the lock of the windows
std::vector<WindowClass>& AllClasses() {
    static auto& classes = *new std::vector(StandardClasses());
    return classes;
}

auto IsNamed(LPCSTR name) {
    return [name](const WindowClass& each) { return lstrcmpiA(each.name.c_str(), name) == 0; };
}

} // namespace

WNDPROC platform::ProcedureOfClass(LPCSTR type) {
    const auto guard = LockWindows();
    const auto found = std::ranges::find_if(AllClasses(), IsNamed(type));
    return found == AllClasses().end() ? nullptr : found->procedure;
}

ATOM RegisterClassA(const WNDCLASSA* type) {
    const auto guard = platform::LockWindows();
    if (platform::ProcedureOfClass(type->lpszClassName)) return 0;
    AllClasses().push_back({type->lpszClassName, type->lpfnWndProc});
    return static_cast<ATOM>(AllClasses().size());
}

BOOL UnregisterClassA(LPCSTR name, HINSTANCE) {
    const auto guard = platform::LockWindows();
    return std::erase_if(AllClasses(), IsNamed(name)) > 0;
}

BOOL GetClassInfoA(HINSTANCE module, LPCSTR name, WNDCLASSA* type) {
    *type = {platform::ProcedureOfClass(name), module, name};
    return type->lpfnWndProc != nullptr;
}
