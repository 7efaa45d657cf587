// Each thread's messages and timers.
#include "platform/process_testing.h"
#include "platform/reset.h"
#include "platform/system/waits.h"
#include "platform/testing.h"

#include <algorithm>
#include <deque>
#include <map>
#include <utility>
#include <vector>

namespace {

struct Queue {
    std::deque<MSG> messages;
    std::optional<int> quit;
};

struct Timer {
    HWND window; // null: the thread's own
    UINT id;
    DWORD thread;
    std::int64_t due, period;
    TIMERPROC procedure; // null: its window gets a message

    bool Is(HWND owner, UINT number) const { return window == owner && id == number; }
};

// All are guarded by the lock of the waits.
struct Loops {
    std::map<DWORD, Queue> queues;
    std::map<DWORD, std::vector<MSG>> posted; // to a thread's windows, by other threads
    std::vector<Timer> timers;
    UINT lastTimer = 0;
    bool nextTimerFails = false;
};

Loops& AllLoops() {
    static Loops& loops = *new Loops;
    return loops;
}

// A thread's messages and timers end with it: its id may come again.
void EndLoopWithThread() {
    struct Owner {
        DWORD thread = GetCurrentThreadId();
        ~Owner() {
            const auto guard = platform::LockWaits();
            AllLoops().queues.erase(thread);
            AllLoops().posted.erase(thread);
            std::erase_if(AllLoops().timers, [this](const Timer& timer) { return timer.thread == thread; });
        }
    };
    thread_local const Owner owner;
}

Queue& OwnQueue() {
    EndLoopWithThread();
    return AllLoops().queues[GetCurrentThreadId()];
}

bool Take(Queue& queue, MSG* message, UINT first, UINT last, bool remove) {
    const auto found = std::find_if(queue.messages.begin(), queue.messages.end(), [=](const MSG& each) {
        return (first == 0 && last == 0) || (each.message >= first && each.message <= last);
    });
    if (found != queue.messages.end()) {
        *message = *found;
        if (remove) queue.messages.erase(found);
        return true;
    }
    if (!queue.quit) return false;
    *message = {nullptr, WM_QUIT, static_cast<WPARAM>(*queue.quit), 0, GetTickCount(), {}};
    if (remove) queue.quit.reset();
    return true;
}

std::optional<std::int64_t> NextTimer() {
    std::optional<std::int64_t> next;
    for (const Timer& timer : AllLoops().timers)
        if (timer.thread == GetCurrentThreadId() && (!next || timer.due < *next)) next = timer.due;
    return next;
}

// The caller of a loop gets only the thread's own messages: those of windows and timers go straight to their procedure.
void ServeWindows() {
    auto lock = platform::LockWaits();
    const auto posted = AllLoops().posted.extract(GetCurrentThreadId());
    lock.unlock();
    if (posted)
        for (const MSG& each : posted.mapped()) SendMessageA(each.hwnd, each.message, each.wParam, each.lParam);
    platform::RunDueTimers();
}

} // namespace

namespace platform {

void RunDueTimers() {
    std::vector<Timer> due;
    {
        const auto guard = LockWaits();
        for (Timer& timer : AllLoops().timers) {
            if (timer.thread != GetCurrentThreadId() || timer.due > Now()) continue;
            due.push_back(timer);
            timer.due = Now() + timer.period;
        }
    }
    for (const Timer& timer : due) {
        const auto isSet = [&] {
            const auto guard = LockWaits();
            return std::any_of(AllLoops().timers.begin(), AllLoops().timers.end(),
                               [&](const Timer& each) { return each.Is(timer.window, timer.id); });
        };
        if (timer.window && !IsWindow(timer.window)) KillTimer(timer.window, timer.id);
        if (!isSet()) continue;
        if (timer.procedure)
            timer.procedure(timer.window, WM_TIMER, timer.id, GetTickCount());
        else
            SendMessageA(timer.window, WM_TIMER, timer.id, 0);
    }
}

int CountTimers() {
    const auto guard = LockWaits();
    return static_cast<int>(AllLoops().timers.size());
}

void FailNextTimer() {
    const auto guard = LockWaits();
    AllLoops().nextTimerFails = true;
}

void ResetTimers() {
    const auto guard = LockWaits();
    AllLoops().timers.clear();
    AllLoops().posted.clear();
    AllLoops().nextTimerFails = false;
    AllLoops().queues.erase(GetCurrentThreadId()); // those of other threads end with them
}

} // namespace platform

BOOL PostThreadMessageA(DWORD thread, UINT message, WPARAM w, LPARAM l) {
    const auto guard = platform::LockWaits();
    const auto queue = AllLoops().queues.find(thread);
    if (queue == AllLoops().queues.end()) {
        SetLastError(ERROR_INVALID_THREAD_ID);
        return FALSE;
    }
    queue->second.messages.push_back({nullptr, message, w, l, GetTickCount(), {}});
    platform::WakeAll();
    return TRUE;
}

// What a thread posts to its own window arrives at once; what another posts waits for the next turn of its loop.
BOOL PostMessageA(HWND window, UINT message, WPARAM w, LPARAM l) {
    const DWORD thread = GetWindowThreadProcessId(window, nullptr);
    if (thread == 0) return FALSE;
    if (thread == GetCurrentThreadId()) return SendMessageA(window, message, w, l), TRUE;
    const auto guard = platform::LockWaits();
    AllLoops().posted[thread].push_back({window, message, w, l, GetTickCount(), {}});
    platform::WakeAll();
    return TRUE;
}

BOOL GetMessageA(MSG* message, HWND window, UINT first, UINT last) {
    if (window && !IsWindow(window)) return -1;
    for (;;) {
        ServeWindows();
        auto lock = platform::LockWaits();
        Queue& queue = OwnQueue();
        bool isTaken = false;
        platform::WaitUntil(lock, NextTimer(), [&] {
            isTaken = Take(queue, message, first, last, true);
            return isTaken || AllLoops().posted.contains(GetCurrentThreadId());
        });
        if (isTaken) return message->message != WM_QUIT;
    }
}

BOOL PeekMessageA(MSG* message, HWND, UINT first, UINT last, UINT remove) {
    ServeWindows();
    const auto guard = platform::LockWaits();
    return Take(OwnQueue(), message, first, last, remove & PM_REMOVE);
}

void PostQuitMessage(int code) {
    const auto guard = platform::LockWaits();
    OwnQueue().quit = code;
}

// A window names its timers itself, and setting one again starts it anew.
UINT SetTimer(HWND window, UINT id, UINT milliseconds, TIMERPROC procedure) {
    const auto guard = platform::LockWaits();
    EndLoopWithThread();
    Loops& loops = AllLoops();
    if (std::exchange(loops.nextTimerFails, false)) return 0;
    if (!window) id = ++loops.lastTimer;
    std::erase_if(loops.timers, [=](const Timer& timer) { return timer.Is(window, id); });
    const std::int64_t period = std::max(milliseconds, 10u) * std::int64_t{1000};
    loops.timers.push_back({window, id, GetCurrentThreadId(), platform::Now() + period, period, procedure});
    return std::max(id, 1u);
}

BOOL KillTimer(HWND window, UINT id) {
    const auto guard = platform::LockWaits();
    if (std::erase_if(AllLoops().timers, [=](const Timer& timer) { return timer.Is(window, id); })) return TRUE;
    SetLastError(ERROR_INVALID_PARAMETER);
    return FALSE;
}
