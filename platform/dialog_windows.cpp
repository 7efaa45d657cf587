// Dialogs of the driver module. No picture is drawn: the dialog's procedure runs, and tests take the person's place.
#include "platform/reset.h"
#include "platform/testing.h"
#include "platform/windows.h"

#include <deque>
#include <mutex>
#include <utility>

namespace {

constexpr char kEnded[] = "ended", kResult[] = "result";
constexpr WORD kEnglish = 1033;

struct People {
    std::mutex lock;
    std::deque<std::function<void(HWND)>> waiting;
};

People& ThePeople() {
    static People& people = *new People;
    return people;
}

[[maybe_unused]] const bool kReset = platform::OnReset([] {
    const std::lock_guard guard(ThePeople().lock);
    ThePeople().waiting.clear();
});

std::function<void(HWND)> NextPerson() {
    const std::lock_guard guard(ThePeople().lock);
    if (ThePeople().waiting.empty()) return [](HWND) {};
    auto person = std::move(ThePeople().waiting.front());
    ThePeople().waiting.pop_front();
    return person;
}

} // namespace

void platform::UseDialog(std::function<void(HWND dialog)> person) {
    const std::lock_guard guard(ThePeople().lock);
    ThePeople().waiting.push_back(std::move(person));
}

HWND CreateDialogParamA(HINSTANCE module, LPCSTR name, HWND parent, DLGPROC procedure, LPARAM parameter) {
    if (!FindResourceExA(module, RT_DIALOG, name, kEnglish)) return nullptr;
    const HWND owner = IsWindow(parent) ? parent : nullptr;
    const HWND dialog = CreateWindowExA(0, "#32770", name, WS_VISIBLE, 0, 0, 400, 300, owner, nullptr, module, nullptr);
    SetWindowLongA(dialog, GWL_WNDPROC, reinterpret_cast<LONG>(procedure));
    SendMessageA(dialog, WM_INITDIALOG, 0, parameter);
    return dialog;
}

int DialogBoxParamA(HINSTANCE module, LPCSTR name, HWND parent, DLGPROC procedure, LPARAM parameter) {
    const HWND dialog = CreateDialogParamA(module, name, parent, procedure, parameter);
    if (!dialog) return -1;
    if (!GetPropA(dialog, kEnded)) NextPerson()(dialog);
    if (!GetPropA(dialog, kEnded)) SendMessageA(dialog, WM_COMMAND, IDCANCEL, 0);
    const int result = static_cast<int>(reinterpret_cast<std::intptr_t>(GetPropA(dialog, kResult)));
    DestroyWindow(dialog);
    return result;
}

BOOL EndDialog(HWND dialog, int result) {
    SetPropA(dialog, kResult, reinterpret_cast<HANDLE>(static_cast<std::intptr_t>(result)));
    return SetPropA(dialog, kEnded, dialog);
}
