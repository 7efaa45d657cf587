#include "driver/scsi/command_statistics.h"
#include "sdklib/setscan_ini.h"
#include <algorithm>
#include <cstdio>
#include <string>
#include <utility>

static LONGLONG ReadCounter() {
    LARGE_INTEGER count{};
    QueryPerformanceCounter(&count);
    return count.QuadPart;
}

CCommandStatistics& CCommandStatistics::Get() {
    static CCommandStatistics statistics(IsSetscanOptionOn("CommandStatistics"));
    return statistics;
}

void CCommandStatistics::Start() { m_llStart = ReadCounter(); }

void CCommandStatistics::Stop(DWORD bytes) {
    const LONGLONG now = ReadCounter();
    if (m_llStart == 0) return;
    auto entry = std::ranges::find(m_Entries, bytes, &Entry::bytes);
    if (entry == m_Entries.end()) entry = m_Entries.insert(entry, Entry{bytes});
    ++entry->commands;
    entry->ticks += now - std::exchange(m_llStart, 0);
}

void CCommandStatistics::Clear() {
    m_Entries.clear();
    m_llStart = 0;
}

void CCommandStatistics::Report(HWND owner) const {
    constexpr size_t MostText = 10'240 - 1;
    if (!m_bEnabled) return;
    LARGE_INTEGER frequency{};
    QueryPerformanceFrequency(&frequency);
    std::string text;
    for (const Entry& entry : m_Entries) {
        if (entry.commands == 0 || entry.ticks <= 0) continue;
        const double bytesPerSecond = 1.0 * entry.bytes * entry.commands / entry.ticks * frequency.QuadPart;
        char line[160];
        std::snprintf(line, sizeof line, "%u bytes x %u: total %d ms: %f KB/s\r\n", entry.bytes, entry.commands,
                      static_cast<int>(entry.ticks * 1000 / frequency.QuadPart),
                      static_cast<LONGLONG>(bytesPerSecond) / 1024.0);
        text += line;
    }
    MessageBoxA(owner, text.substr(0, MostText).c_str(), "Statistics", MB_OK);
}
