// The one clock behind ticks, sleeps, waits and dates. Tests can stop it and set it forward.
#include "platform/reset.h"
#include "platform/system/waits.h"
#include "platform/testing.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdio>
#include <ctime>

namespace {

using std::chrono::duration_cast;
using std::chrono::microseconds;
using std::chrono::steady_clock;

constexpr std::int64_t Start = 10'000'000'000; // every process begins at tick 10,000,000

std::int64_t HostTime() { return duration_cast<microseconds>(steady_clock::now().time_since_epoch()).count(); }

struct Clock {
    std::atomic<std::int64_t> frozenAt{0};               // the host's time that counts until it runs again; 0: it runs
    std::atomic<std::int64_t> shift{Start - HostTime()}; // from the host's time
    std::atomic<DWORD> tickShift{0};
    std::atomic<std::int64_t> epoch{DateShift()}; // from this clock to microseconds since 1970
    std::condition_variable changed;
    std::mutex lock;

    static std::int64_t DateShift() {
        return duration_cast<microseconds>(std::chrono::system_clock::now().time_since_epoch()).count() - Start;
    }
};

Clock& TheClock() {
    static Clock& clock = *new Clock; // threads may still ask it while the process ends
    return clock;
}

std::int64_t MicrosecondsSince1970() { return platform::Now() + TheClock().epoch; }

// Size 0 asks how much room the text needs.
int CopyText(const char* source, int length, LPSTR text, int size) {
    if (size == 0) return length + 1;
    if (length >= size) {
        SetLastError(ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    std::copy_n(source, length + 1, text);
    return length + 1;
}

} // namespace

namespace platform {

std::int64_t Now() {
    const Clock& clock = TheClock();
    const std::int64_t frozen = clock.frozenAt;
    return clock.shift + (frozen ? frozen : HostTime());
}

SYSTEMTIME ToSystemTime(std::int64_t microsecondsSince1970, bool local) {
    const auto seconds = static_cast<std::time_t>(microsecondsSince1970 / 1'000'000);
    std::tm parts{};
    local ? localtime_r(&seconds, &parts) : gmtime_r(&seconds, &parts);
    return {static_cast<WORD>(parts.tm_year + 1900), static_cast<WORD>(parts.tm_mon + 1),
            static_cast<WORD>(parts.tm_wday),        static_cast<WORD>(parts.tm_mday),
            static_cast<WORD>(parts.tm_hour),        static_cast<WORD>(parts.tm_min),
            static_cast<WORD>(parts.tm_sec),         static_cast<WORD>(microsecondsSince1970 / 1000 % 1000)};
}

std::optional<std::int64_t> Deadline(DWORD milliseconds) {
    if (milliseconds == INFINITE) return std::nullopt;
    return Now() + std::int64_t{milliseconds} * 1000;
}

std::unique_lock<std::mutex> LockWaits() { return std::unique_lock(TheClock().lock); }
void WakeAll() { TheClock().changed.notify_all(); }

bool WaitUntil(std::unique_lock<std::mutex>& lock, std::optional<std::int64_t> deadline,
               const std::function<bool()>& condition) {
    Clock& clock = TheClock();
    while (!condition()) {
        if (!deadline) {
            clock.changed.wait(lock);
            continue;
        }
        const std::int64_t left = *deadline - Now();
        if (left <= 0) return false;
        if (clock.frozenAt) {
            clock.shift += left;
            clock.changed.notify_all();
            return false;
        }
        clock.changed.wait_for(lock, microseconds(left));
    }
    return true;
}

void ResetClock() {
    const auto guard = LockWaits();
    Clock& clock = TheClock();
    clock.frozenAt = 0;
    clock.tickShift = 0;
    clock.shift = Start - HostTime();
    clock.epoch = Clock::DateShift();
}

void SetTick(DWORD tick) { TheClock().tickShift += tick - GetTickCount(); }

void Advance(DWORD milliseconds) {
    const auto guard = LockWaits();
    TheClock().shift += std::int64_t{milliseconds} * 1000;
    WakeAll();
}

void FreezeClock(bool frozen) {
    const auto guard = LockWaits();
    Clock& clock = TheClock();
    if ((clock.frozenAt != 0) == frozen) return;
    if (!frozen) clock.shift += clock.frozenAt - HostTime();
    clock.frozenAt = frozen ? HostTime() : 0;
    WakeAll();
}

} // namespace platform

DWORD GetTickCount() { return static_cast<DWORD>(platform::Now() / 1000) + TheClock().tickShift; }

BOOL QueryPerformanceCounter(LARGE_INTEGER* count) {
    count->QuadPart = platform::Now();
    return TRUE;
}

BOOL QueryPerformanceFrequency(LARGE_INTEGER* frequency) {
    frequency->QuadPart = 1'000'000;
    return TRUE;
}

void GetLocalTime(SYSTEMTIME* time) { *time = platform::ToSystemTime(MicrosecondsSince1970(), true); }
void GetSystemTime(SYSTEMTIME* time) { *time = platform::ToSystemTime(MicrosecondsSince1970(), false); }

void Sleep(DWORD milliseconds) {
    auto lock = platform::LockWaits();
    platform::WaitUntil(lock, platform::Deadline(milliseconds), [] { return false; });
}

int GetDateFormatA(DWORD, DWORD, const SYSTEMTIME* time, LPCSTR, LPSTR text, int size) {
    char buffer[40];
    return CopyText(buffer, std::snprintf(buffer, sizeof buffer, "%u/%u/%u", time->wMonth, time->wDay, time->wYear),
                    text, size);
}

int GetTimeFormatA(DWORD, DWORD, const SYSTEMTIME* time, LPCSTR, LPSTR text, int size) {
    char buffer[40];
    const int length = std::snprintf(buffer, sizeof buffer, "%u:%02u:%02u %s", (time->wHour + 11) % 12 + 1,
                                     time->wMinute, time->wSecond, time->wHour < 12 ? "AM" : "PM");
    return CopyText(buffer, length, text, size);
}
