#include "driver/panel/panel_list.h"
#include "driver/panel/kor_panel.h"
#include "driver/sdk_driver.h"
#include <algorithm>
#include <condition_variable>
#include <map>
#include <mutex>

namespace {
struct Gate {
    bool isLocked = true;
    int callbacks = 0;
};

// One lock for the flags and the counts: no callback slips in between the test and the wait.
std::mutex g_Lock;
std::condition_variable g_CallbackEnded;
std::map<KorPanelC*, Gate> g_Panels;

void Close(std::unique_lock<std::mutex>& lock, KorPanelC& panel) {
    Gate& gate = g_Panels.at(&panel);
    gate.isLocked = true;
    g_CallbackEnded.wait(lock, [&] { return gate.callbacks == 0; });
}
} // namespace

void KorPanelList::Add(KorPanelC& panel) {
    const std::lock_guard lock(g_Lock);
    g_Panels.emplace(&panel, Gate());
}
void KorPanelList::Remove(KorPanelC& panel) {
    std::unique_lock lock(g_Lock);
    Close(lock, panel);
    g_Panels.erase(&panel);
}

void KorPanelC::UnlockNotificationMessage() {
    const std::lock_guard lock(g_Lock);
    g_Panels.at(this).isLocked = false;
}
// One of them may show a dialog of the driver, which waits for its user: it is cancelled.
void KorPanelC::LockNotificationMessage() {
    constexpr std::chrono::milliseconds DialogNeeds(50);
    OutputDebugStringA("LockNotificationMessage start\n");
    std::unique_lock lock(g_Lock);
    Gate& gate = g_Panels.at(this);
    gate.isLocked = true;
    while (!g_CallbackEnded.wait_for(lock, DialogNeeds, [&] { return gate.callbacks == 0; })) {
        lock.unlock();
        for (int slot = 0; slot < OpenDialogRegistry::GetCount(); ++slot)
            if (const HWND dialog = m_Driver.m_OpenDialogs.GetWindow(slot))
                PostMessageA(dialog, WM_COMMAND, IDCANCEL, 0);
        lock.lock();
    }
    OutputDebugStringA("LockNotificationMessage finish\n");
}

PanelCallback::PanelCallback(const void* driver) {
    const std::lock_guard lock(g_Lock);
    const auto found =
        std::ranges::find_if(g_Panels, [=](const auto& entry) { return &entry.first->GetDriver() == driver; });
    if (found == g_Panels.end()) {
        m_nRefusal = PixError::NotStarted;
    } else if (found->second.isLocked) {
        m_nRefusal = PixError::Refused;
    } else {
        m_pPanel = found->first;
        ++found->second.callbacks;
    }
}
PanelCallback::~PanelCallback() {
    if (!m_pPanel) return;
    const std::lock_guard lock(g_Lock);
    --g_Panels.at(m_pPanel).callbacks;
    g_CallbackEnded.notify_all();
}
