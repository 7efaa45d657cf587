// Threads, waits, messages and the clock
#include "platform/testing.h"
#include <atomic>
#include <gtest/gtest.h>

namespace {

constexpr DWORD kLong = 20'000; // a wait that ends only when something is broken

class Threads : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    struct Run {
        HANDLE handle = nullptr;
        unsigned id = 0;
    };
    static Run Start(const std::function<void()>& action) {
        Run run;
        const auto call = [](void* argument) {
            (*static_cast<const std::function<void()>*>(argument))();
            return 0u;
        };
        run.handle = reinterpret_cast<HANDLE>(
            _beginthreadex(nullptr, 0, call, const_cast<std::function<void()>*>(&action), 0, &run.id));
        return run;
    }
};

TEST_F(Threads, AThreadIsSignalledWhenItHasEnded) {
    const HANDLE go = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    std::atomic<DWORD> id{0};
    HANDLE ownHandle = nullptr;
    const std::function<void()> body = [&] {
        id = GetCurrentThreadId();
        DuplicateHandle(GetCurrentProcess(), GetCurrentThread(), GetCurrentProcess(), &ownHandle, 0, FALSE,
                        DUPLICATE_SAME_ACCESS);
        WaitForSingleObject(go, kLong);
    };
    const Run run = Start(body);
    EXPECT_EQ(WaitForSingleObject(run.handle, 0), WAIT_TIMEOUT);
    SetEvent(go);
    EXPECT_EQ(WaitForSingleObject(run.handle, kLong), WAIT_OBJECT_0);
    EXPECT_EQ(id, run.id);
    EXPECT_EQ(WaitForSingleObject(ownHandle, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(go, 0), WAIT_TIMEOUT); // taken by the thread
    CloseHandle(run.handle);
    EXPECT_EQ(WaitForSingleObject(run.handle, 0), WAIT_FAILED);
}

TEST_F(Threads, ASemaphoreNeverPassesItsMaximum) {
    const HANDLE semaphore = CreateSemaphoreA(nullptr, 1, 3, nullptr);
    LONG before = 0;
    EXPECT_FALSE(ReleaseSemaphore(semaphore, 3, &before));
    EXPECT_EQ(GetLastError(), ERROR_TOO_MANY_POSTS);
    EXPECT_TRUE(ReleaseSemaphore(semaphore, 2, &before));
    EXPECT_EQ(before, 1);
    for (int i = 0; i < 3; ++i) EXPECT_EQ(WaitForSingleObject(semaphore, 0), WAIT_OBJECT_0);
    EXPECT_EQ(WaitForSingleObject(semaphore, 0), WAIT_TIMEOUT);
}

TEST_F(Threads, ANamedMutexExistsWhileAnyProcessHoldsIt) {
    constexpr char kName[] = "KOR_MUTEX_SCSI 3:1/x";
    const auto exists = [&] { std::exit(OpenMutexA(MUTEX_ALL_ACCESS, FALSE, kName) != nullptr); };
    EXPECT_EXIT(exists(), testing::ExitedWithCode(0), "");
    const HANDLE mutex = CreateMutexA(nullptr, FALSE, kName);
    EXPECT_EQ(GetLastError(), ERROR_SUCCESS);
    const HANDLE again = CreateMutexA(nullptr, FALSE, kName);
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_EXIT(exists(), testing::ExitedWithCode(1), "");
    CloseHandle(mutex);
    EXPECT_EXIT(exists(), testing::ExitedWithCode(1), "");
    CloseHandle(again);
    EXPECT_EXIT(exists(), testing::ExitedWithCode(0), "");
    const auto dieWithIt = [&] { CreateMutexA(nullptr, FALSE, kName), std::_Exit(0); };
    EXPECT_EXIT(dieWithIt(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(OpenMutexA(MUTEX_ALL_ACCESS, FALSE, kName), nullptr);
}

TEST_F(Threads, MessagesArriveInOrderOnceTheThreadHasAQueue) {
    const HANDLE ready = CreateEventA(nullptr, TRUE, FALSE, nullptr),
                 posted = CreateEventA(nullptr, TRUE, FALSE, nullptr);
    std::string seen;
    const std::function<void()> loop = [&] {
        WaitForSingleObject(posted, kLong);
        MSG message;
        PeekMessageA(&message, nullptr, 0, 0, PM_NOREMOVE);
        SetEvent(ready);
        while (GetMessageA(&message, nullptr, 0, 0) > 0) {
            seen += std::to_string(message.message - WM_APP) + ":" + std::to_string(message.lParam) + " ";
            if (message.message == WM_APP + 3) PostQuitMessage(0);
        }
    };
    const Run run = Start(loop);
    EXPECT_FALSE(PostThreadMessageA(run.id, WM_APP, 0, 0));
    SetEvent(posted);
    WaitForSingleObject(ready, kLong);
    for (int i = 1; i <= 3; ++i) EXPECT_TRUE(PostThreadMessageA(run.id, WM_APP + i, 0, i * 10));
    EXPECT_EQ(WaitForSingleObject(run.handle, kLong), WAIT_OBJECT_0);
    EXPECT_EQ(seen, "1:10 2:20 3:30 ");
    EXPECT_FALSE(PostThreadMessageA(run.id, WM_APP, 0, 0));
}

TEST_F(Threads, AFrozenClockMovesWithTheWaits) {
    platform::FreezeClock();
    platform::SetTick(0xFFFFFF00);
    LARGE_INTEGER before, after;
    QueryPerformanceCounter(&before);
    Sleep(0x200);
    EXPECT_EQ(GetTickCount(), 0x100u); // it wraps
    const HANDLE event = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    EXPECT_EQ(WaitForSingleObject(event, 3'600'000), WAIT_TIMEOUT);
    QueryPerformanceCounter(&after);
    EXPECT_EQ(after.QuadPart - before.QuadPart, (3'600'000 + 0x200) * 1000LL);
}

TEST_F(Threads, AdvancingTheClockWakesWhatIsDue) {
    platform::FreezeClock(); // the thread's wait moves it; unfrozen, only the advance can end an hour
    platform::FreezeClock(false);
    const HANDLE started = CreateEventA(nullptr, FALSE, FALSE, nullptr);
    const std::function<void()> body = [&] {
        SetEvent(started);
        Sleep(3'600'000);
    };
    const Run run = Start(body);
    WaitForSingleObject(started, kLong);
    while (WaitForSingleObject(run.handle, 1) == WAIT_TIMEOUT) platform::Advance(3'600'000);
    SUCCEED();
}

UINT g_timerCalls = 0;

TEST_F(Threads, TimersRunFromTheLoopOfTheirThread) {
    platform::FreezeClock();
    g_timerCalls = 0;
    const UINT id = SetTimer(nullptr, 0, 1000, [](HWND, UINT message, UINT timer, DWORD) {
        g_timerCalls += message == WM_TIMER ? timer : 0;
    });
    ASSERT_NE(id, 0u);
    platform::RunDueTimers();
    EXPECT_EQ(g_timerCalls, 0u);
    platform::Advance(1000);
    MSG message;
    PeekMessageA(&message, nullptr, 0, 0, PM_REMOVE);
    EXPECT_EQ(g_timerCalls, id);
    EXPECT_TRUE(KillTimer(nullptr, id));
    EXPECT_FALSE(KillTimer(nullptr, 0));
    platform::Advance(1000);
    platform::RunDueTimers();
    EXPECT_EQ(g_timerCalls, id);
}

} // namespace
