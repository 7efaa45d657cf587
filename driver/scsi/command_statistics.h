// How fast the image data came, for each size of transfer. Shown after a batch when setscan.ini asks for it.
#pragma once
#include "platform/windows.h"
#include <vector>

class CCommandStatistics {
public:
    struct Entry {
        DWORD bytes, commands = 0;
        LONGLONG ticks = 0;
    };

    explicit CCommandStatistics(bool enabled) : m_bEnabled(enabled) {}
    static CCommandStatistics& Get(); // the module's, used while a command has the lock

    bool IsEnabled() const { return m_bEnabled; }
    void Start();
    void Stop(DWORD bytes); // without a start it counts nothing
    void Clear();
    void Report(HWND owner) const;
    const std::vector<Entry>& GetEntries() const { return m_Entries; }

private:
    const bool m_bEnabled;
    LONGLONG m_llStart = 0;
    std::vector<Entry> m_Entries; // in the order of their first use
};
