#include "driver/tagdefs/dialogs/open_dialogs.h"
#include "driver/sdk_driver.h"
#include "driver/tagdefs/dialogs/dialog_subclass.h"
#include "sdklib/controls/dialog_param.h"
#include <algorithm>

OpenDialogRegistry::Table OpenDialogRegistry::GetLive() const {
    const std::lock_guard lock(m_Lock);
    Table live;
    std::ranges::transform(m_Slots, live.begin(),
                           [](Slot slot) { return slot.window && IsWindow(slot.window) ? slot : Slot{}; });
    return live;
}

void OpenDialogRegistry::Register(HWND window, DialogId id) {
    const std::lock_guard lock(m_Lock);
    const auto free = std::ranges::find_if_not(m_Slots, IsWindow, &Slot::window);
    if (free == m_Slots.end()) ThrowError(PixError::NoMemory); // the end of the driver would leave it open
    *free = {window, id};
}

void OpenDialogRegistry::OnDialogStart(HWND window, DialogId id) {
    Register(window, id);
    if (SDKDialogParamC* const dialog = SDKDialogParamC::Of(window))
        dialog->WhenClosed([this, window](bool) { OnDialogExit(window); });
    PrepareDialogWindow(m_Driver, window);
}

// The panel belongs to the main dialog and goes with it, unless a scan needs it. The next scan makes a new one.
void OpenDialogRegistry::OnDialogExit(HWND window) {
    Slot closed;
    {
        const std::lock_guard lock(m_Lock);
        const auto slot = std::ranges::find(m_Slots, window, &Slot::window);
        if (slot != m_Slots.end()) std::swap(*slot, closed);
    }
    if (closed.id == DialogId::Extended && !m_Driver.m_bScanning) m_Driver.DestroyScanPanel();
}

void OpenDialogRegistry::CopyForScan() { m_SlotsOfScan = GetLive(); }
bool OpenDialogRegistry::IsOpen(DialogId id) const {
    return std::ranges::any_of(ScanSession::IsSessionThread() ? m_SlotsOfScan : GetLive(),
                               [id](Slot slot) { return slot.window && slot.id == id; });
}

HWND OpenDialogRegistry::GetWindow(int slot) const { return GetLive().at(slot).window; }
HWND OpenDialogRegistry::GetWindowById(DialogId id) const {
    for (const Slot slot : GetLive())
        if (slot.window && slot.id == id) return slot.window;
    return nullptr;
}
DialogId OpenDialogRegistry::GetDialogId(HWND window) const {
    for (const Slot slot : GetLive())
        if (slot.window == window) return slot.id;
    return DialogId::None;
}

void OpenDialogRegistry::SendToDialog(DialogId id, UINT message, WPARAM w, LPARAM l) const {
    for (const Slot slot : GetLive())
        if (slot.window && slot.id == id) SendMessageA(slot.window, message, w, l);
}
void OpenDialogRegistry::SendToAll(UINT message, WPARAM w, LPARAM l) const {
    for (int slot = Slots - 1; slot >= 0; --slot)
        if (const HWND window = GetWindow(slot)) SendMessageA(window, message, w, l);
}

void SDK_DRIVERC::CopyTagsForScan() {
    SDKDriverBaseC::CopyTagsForScan();
    m_OpenDialogs.CopyForScan();
}
