// What asks a person: boxes, dialogs, menus and the keyboard. Tests answer. Of the driver's own dialogs no picture is
// drawn, but their procedures run.
#include "platform/module_exports.h"
#include "platform/reset.h"
#include "platform/testing.h"
#include "platform/windows.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <mutex>
#include <set>

namespace {

// Properties of a dialog
constexpr char Procedure[] = "procedure", Ended[] = "ended", Result[] = "result", SystemMenu[] = "menu";
constexpr WORD English = 1033;

struct MenuItem {
    std::string text;
    UINT id;
    uintptr_t data;
};

struct Menu {
    std::vector<MenuItem> items;
    HMENU Handle() { return reinterpret_cast<HMENU>(this); }
};

struct Person {
    std::mutex lock;
    std::vector<platform::Box> boxes;
    std::deque<int> answers;
    std::deque<std::string> files, menuChoices;
    std::deque<std::function<void(HWND dialog)>> dialogs;
    std::set<int> heldKeys;
    std::vector<std::unique_ptr<Menu>> menus;

    Menu* Find(HMENU handle) {
        for (const auto& menu : menus)
            if (menu->Handle() == handle) return menu.get();
        SetLastError(ERROR_INVALID_MENU_HANDLE);
        return nullptr;
    }
};

Person& ThePerson() {
    static Person& person = *new Person;
    return person;
}

template <class Answer> std::optional<Answer> Take(std::deque<Answer>& queue) {
    if (queue.empty()) return std::nullopt;
    Answer answer = std::move(queue.front());
    queue.pop_front();
    return answer;
}

// The answer that changes least.
int DefaultAnswer(UINT style) {
    switch (style & 0xF) {
    case MB_OK: return IDOK;
    case MB_YESNO:
    case MB_YESNOCANCEL: return IDNO;
    case MB_ABORTRETRYIGNORE: return IDABORT;
    default: return IDCANCEL;
    }
}

MenuItem* FindItem(Menu& menu, UINT item, bool byPosition) {
    if (byPosition) return item < menu.items.size() ? &menu.items[item] : nullptr;
    for (MenuItem& each : menu.items)
        if (each.id == item) return &each;
    return nullptr;
}

// The box in the title bar means Cancel, as long as that can be pressed.
LRESULT DialogWindowProcedure(HWND dialog, UINT message, WPARAM w, LPARAM l) {
    if (CallWindowProcA(reinterpret_cast<DLGPROC>(GetPropA(dialog, Procedure)), dialog, message, w, l)) return TRUE;
    const HWND cancel = GetDlgItem(dialog, IDCANCEL);
    if (message == WM_CLOSE && (!cancel || IsWindowEnabled(cancel))) SendMessageA(dialog, WM_COMMAND, IDCANCEL, 0);
    return 0;
}

// Every template has the same font, whose letters are 6 by 13 pixels: 4 by 8 units.
HWND CreateInUnits(const platform::DialogItem& item, DWORD style, HWND parent, HINSTANCE module) {
    const auto [x, y, width, height] = item.place;
    return CreateWindowExA(0, item.type, item.caption, style | (item.hidden ? 0 : WS_VISIBLE), x * 6 / 4, y * 13 / 8,
                           width * 6 / 4, height * 13 / 8, parent, reinterpret_cast<HMENU>(std::intptr_t{item.id}),
                           module, nullptr);
}

} // namespace

namespace platform {

void ResetDialogs() {
    Person& person = ThePerson();
    const std::lock_guard guard(person.lock);
    person.boxes.clear();
    person.answers.clear();
    person.files.clear();
    person.menuChoices.clear();
    person.dialogs.clear();
    person.heldKeys.clear();
    person.menus.clear();
}

std::vector<Box> Boxes() {
    const std::lock_guard guard(ThePerson().lock);
    return ThePerson().boxes;
}

void AnswerBox(int answer) {
    const std::lock_guard guard(ThePerson().lock);
    ThePerson().answers.push_back(answer);
}

void AnswerFileDialog(std::string path) {
    const std::lock_guard guard(ThePerson().lock);
    ThePerson().files.push_back(std::move(path));
}

void ChooseMenuItem(std::string text) {
    const std::lock_guard guard(ThePerson().lock);
    ThePerson().menuChoices.push_back(std::move(text));
}

void UseDialog(std::function<void(HWND dialog)> person) {
    const std::lock_guard guard(ThePerson().lock);
    ThePerson().dialogs.push_back(std::move(person));
}

void HoldKey(int key, bool held) {
    const std::lock_guard guard(ThePerson().lock);
    if (held)
        ThePerson().heldKeys.insert(key);
    else
        ThePerson().heldKeys.erase(key);
}

} // namespace platform

int MessageBoxA(HWND owner, LPCSTR text, LPCSTR caption, UINT style) {
    Person& person = ThePerson();
    const std::lock_guard guard(person.lock);
    person.boxes.push_back(
        {owner, text ? text : "", caption ? std::optional<std::string>(caption) : std::nullopt, style});
    return Take(person.answers).value_or(DefaultAnswer(style));
}

SHORT GetAsyncKeyState(int key) {
    const std::lock_guard guard(ThePerson().lock);
    return ThePerson().heldKeys.contains(key) ? -0x8000 : 0;
}

BOOL GetOpenFileNameA(OPENFILENAMEA* request) {
    const std::lock_guard guard(ThePerson().lock);
    const auto path = Take(ThePerson().files);
    if (!path || path->size() >= request->nMaxFile) return FALSE;
    lstrcpyA(request->lpstrFile, path->c_str());
    return TRUE;
}

HWND CreateDialogParamA(HINSTANCE module, LPCSTR name, HWND parent, DLGPROC procedure, LPARAM parameter) {
    const auto* const form =
        reinterpret_cast<const platform::DialogTemplate*>(FindResourceExA(module, RT_DIALOG, name, English));
    if (!form) return nullptr;
    const HWND dialog = CreateInUnits({"#32770", 0, form->caption, {0, 0, form->size.cx, form->size.cy}}, 0,
                                      IsWindow(parent) ? parent : nullptr, module);
    for (const platform::DialogItem& item : form->items) {
        if (CreateInUnits(item, WS_CHILD, dialog, module)) continue;
        DestroyWindow(dialog); // its class is not registered
        return nullptr;
    }
    SetPropA(dialog, Procedure, reinterpret_cast<HANDLE>(procedure));
    SetWindowLongA(dialog, GWL_WNDPROC, reinterpret_cast<intptr_t>(DialogWindowProcedure));
    SendMessageA(dialog, WM_INITDIALOG, 0, parameter);
    return dialog;
}

int DialogBoxParamA(HINSTANCE module, LPCSTR name, HWND parent, DLGPROC procedure, LPARAM parameter) {
    const HWND dialog = CreateDialogParamA(module, name, parent, procedure, parameter);
    if (!dialog) return -1;
    if (!GetPropA(dialog, Ended)) {
        std::unique_lock lock(ThePerson().lock);
        const auto use = Take(ThePerson().dialogs);
        lock.unlock();
        if (use) (*use)(dialog);
    }
    if (!GetPropA(dialog, Ended)) SendMessageA(dialog, WM_COMMAND, IDCANCEL, 0);
    const int result = static_cast<int>(reinterpret_cast<std::intptr_t>(GetPropA(dialog, Result)));
    DestroyWindow(dialog);
    return result;
}

BOOL EndDialog(HWND dialog, int result) {
    ShowWindow(dialog, SW_HIDE);
    SetPropA(dialog, Result, reinterpret_cast<HANDLE>(static_cast<std::intptr_t>(result)));
    return SetPropA(dialog, Ended, dialog);
}

HMENU CreatePopupMenu() {
    const std::lock_guard guard(ThePerson().lock);
    return ThePerson().menus.emplace_back(std::make_unique<Menu>())->Handle();
}

HMENU GetSystemMenu(HWND window, BOOL) {
    if (IsWindow(window) && !GetPropA(window, SystemMenu)) {
        const HMENU menu = CreatePopupMenu();
        char text[] = "Close";
        const MENUITEMINFOA close{.wID = SC_CLOSE, .dwTypeData = text};
        InsertMenuItemA(menu, 0, TRUE, &close);
        SetPropA(window, SystemMenu, menu);
    }
    return static_cast<HMENU>(GetPropA(window, SystemMenu));
}

BOOL DeleteMenu(HMENU handle, UINT command, UINT) {
    const std::lock_guard guard(ThePerson().lock);
    Menu* const menu = ThePerson().Find(handle);
    return menu && std::erase_if(menu->items, [=](const MenuItem& item) { return item.id == command; }) > 0;
}

BOOL InsertMenuItemA(HMENU handle, UINT item, BOOL byPosition, const MENUITEMINFOA* info) {
    const std::lock_guard guard(ThePerson().lock);
    Menu* const menu = ThePerson().Find(handle);
    if (!menu) return FALSE;
    const MenuItem* const before = FindItem(*menu, item, byPosition);
    const auto at = before ? menu->items.begin() + (before - menu->items.data()) : menu->items.end();
    menu->items.insert(at, {info->dwTypeData ? info->dwTypeData : "", info->wID, info->dwItemData});
    return TRUE;
}

BOOL GetMenuItemInfoA(HMENU handle, UINT item, BOOL byPosition, MENUITEMINFOA* info) {
    const std::lock_guard guard(ThePerson().lock);
    Menu* const menu = ThePerson().Find(handle);
    const MenuItem* const found = menu ? FindItem(*menu, item, byPosition) : nullptr;
    if (!found) return FALSE;
    if (info->fMask & MIIM_ID) info->wID = found->id;
    if (info->fMask & MIIM_DATA) info->dwItemData = found->data;
    if (info->fMask & MIIM_TYPE) {
        if (info->dwTypeData) lstrcpynA(info->dwTypeData, found->text.c_str(), info->cch);
        info->cch = found->text.size();
    }
    return TRUE;
}

// Answers the chosen item's id with TPM_RETURNCMD; otherwise the owner gets it as a command.
BOOL TrackPopupMenu(HMENU handle, UINT flags, int, int, int, HWND window, const RECT*) {
    UINT chosen = 0;
    {
        const std::lock_guard guard(ThePerson().lock);
        Menu* const menu = ThePerson().Find(handle);
        if (!menu) return FALSE;
        const auto choice = Take(ThePerson().menuChoices);
        for (const MenuItem& item : menu->items)
            if (choice && item.text == *choice) chosen = item.id;
    }
    if (flags & TPM_RETURNCMD) return static_cast<BOOL>(chosen);
    if (chosen) PostMessageA(window, WM_COMMAND, chosen, 0);
    return TRUE;
}

BOOL DestroyMenu(HMENU handle) {
    const std::lock_guard guard(ThePerson().lock);
    return std::erase_if(ThePerson().menus, [=](const auto& menu) { return menu->Handle() == handle; }) > 0;
}
