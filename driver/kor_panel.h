// The operator panel on the screen, drawn by the maker's panel library. Without it, it answers its defaults.
#pragma once
#include "platform/windows.h"
#include <string>

class SDK_DRIVERC;

class KorPanelC {
public:
    KorPanelC(SDK_DRIVERC& driver, const std::string& name);
    KorPanelC(const KorPanelC&) = delete;
    ~KorPanelC();
    void SetScannerIdentity(int adapter, int target, int unit, bool sti);
    unsigned long SetFlags(unsigned long flags); // answers the flags before
    bool CreatePanel(const std::string& name, long state);
    long DestroyPanel();
    long Show(long flag);
    long SetState(long state, bool resend);
    long GetState(long selector) const; // 0: state, low four bits 1 idle, 2 prescanned, 4 waits, 8 adjustment; 1: buttons
    long NotifyPanel(void* pointer, long code, long wparam, long lparam); // -4501 without the library
    long SetPaperWait(long value) { return NotifyPanel(nullptr, 18, value, 0); }
    long SetPanelMode(long value) { return NotifyPanel(nullptr, 23, value, 0); }
    long SetBatchSep(long value) { return NotifyPanel(nullptr, 16, value, 0); }
    HWND GetWindowHandle(long kind) const;
    long ReceiveAll(); // takes over what was changed at the panel
    void LockNotificationMessage();
    void UnlockNotificationMessage();
private:
    SDK_DRIVERC& m_Driver;
    const std::string m_szName;
    HMODULE m_hModule = nullptr;
    unsigned long m_dwFlags = 0;
};
