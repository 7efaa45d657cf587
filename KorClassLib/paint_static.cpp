#include "KorClassLib/paint_static.h"
#include "KorClassLib/critical_section.h"
#include <map>

namespace {
struct CPaintStaticMap {
    CCritSec lock;
    std::map<HWND, std::unique_ptr<CPaintStatic>> controls;
};

CPaintStaticMap& GetMap() {
    static CPaintStaticMap map;
    return map;
}
} // namespace

bool CPaintStatic::Create(std::unique_ptr<CPaintStatic> control, HWND dialog, int item) {
    const HWND itemWindow = GetDlgItem(dialog, item);
    if (!itemWindow) return false;
    RECT area{};
    GetClientRect(itemWindow, &area);
    const auto module = reinterpret_cast<HINSTANCE>(GetWindowLongA(dialog, GWL_HINSTANCE));
    const HWND window = CreateWindowExA(0, "STATIC", "", WS_CHILD | WS_VISIBLE, 0, 0, area.right, area.bottom,
                                        itemWindow, nullptr, module, nullptr);
    if (!window) return false;

    CPaintStatic& created = *control;
    created.m_hWindow = window;
    {
        CPaintStaticMap& map = GetMap();
        const CCritSecLock guard(map.lock);
        map.controls[window] = std::move(control);
    }
    created.m_PreviousProc =
        reinterpret_cast<WNDPROC>(SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(&WindowProc)));
    created.OnCreate(itemWindow);
    return true;
}

CPaintStatic* CPaintStatic::Find(HWND window) {
    CPaintStaticMap& map = GetMap();
    const CCritSecLock guard(map.lock);
    const auto found = map.controls.find(window);
    return found == map.controls.end() ? nullptr : found->second.get();
}

RECT CPaintStatic::GetWindowSizeRect(HWND window) {
    RECT area{};
    GetWindowRect(window, &area);
    return {0, 0, area.right - area.left + 1, area.bottom - area.top + 1};
}

LRESULT CPaintStatic::WindowProc(HWND window, UINT message, WPARAM w, LPARAM l) {
    CPaintStatic* const control = Find(window);
    if (!control) return 0;
    if (message == WM_PAINT) {
        control->OnPaint();
        return 0;
    }
    const WNDPROC previous = control->m_PreviousProc;
    if (message == WM_DESTROY) {
        SetWindowLongA(window, GWL_WNDPROC, reinterpret_cast<intptr_t>(previous));
        CPaintStaticMap& map = GetMap();
        const CCritSecLock guard(map.lock);
        map.controls.erase(window);
    }
    return CallWindowProcA(previous, window, message, w, l);
}

CIconStatic::~CIconStatic() {
    if (m_bOwned) DestroyIcon(m_hIcon);
}

void CIconStatic::OnCreate(HWND item) {
    ShowWindow(GetWindow(), SW_HIDE);
    if (m_hIcon) SendMessageA(item, STM_SETICON, reinterpret_cast<WPARAM>(m_hIcon), 0);
}
