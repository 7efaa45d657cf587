// Handles, threads, and the objects that they wait for.
#include "platform/system/root.h"
#include "platform/system/waits.h"
#include "platform/usage.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cctype>
#include <map>
#include <system_error>
#include <thread>

namespace {

using platform::Object;

const HANDLE CurrentProcess = reinterpret_cast<HANDLE>(-1);
const HANDLE CurrentThread = reinterpret_cast<HANDLE>(-2);

// ---- Handles ----
struct Handles {
    std::mutex lock;
    std::map<std::uintptr_t, std::shared_ptr<Object>> objects;
    std::uintptr_t next = 0x100;
};

Handles& AllHandles() {
    static Handles& handles = *new Handles;
    return handles;
}

// ---- Objects that waits look at ----
struct Event : Object {
    bool manualReset, signalled;
    Event(bool manual, bool set) : manualReset(manual), signalled(set) {}
    bool IsSignalled() const override { return signalled; }
    void Consume() override { signalled = signalled && manualReset; }
};

struct Semaphore : Object {
    LONG count, maximum;
    Semaphore(LONG start, LONG most) : count(start), maximum(most) {}
    bool IsSignalled() const override { return count > 0; }
    void Consume() override { --count; }
};

struct Thread : Object {
    std::thread thread;
    std::mutex joining;
    bool ended = false;

    ~Thread() override {
        if (thread.joinable()) thread.detach();
    }
    bool IsSignalled() const override { return ended; }
    // Whoever has waited may unload the code that the thread ran.
    void AfterWait() override {
        const std::lock_guard guard(joining);
        if (thread.joinable()) thread.join();
    }
};

struct ThisThread {
    std::shared_ptr<Thread> object = std::make_shared<Thread>();
    ~ThisThread() {
        const auto guard = platform::LockWaits();
        object->ended = true;
        platform::WakeAll();
    }
};

ThisThread& Current() {
    thread_local ThisThread current;
    return current;
}

// Only the existence of a named mutex counts: as long as someone has its file locked, it exists. The system drops the
// lock of a process that dies.
struct Mutex : Object {
    int file;
    explicit Mutex(int descriptor) : file(descriptor) {}
    ~Mutex() override {
        if (file >= 0) close(file);
    }
};

std::string MutexFile(LPCSTR name) {
    std::string file;
    for (const char* c = name; *c; ++c) {
        char code[4];
        std::snprintf(code, sizeof code, "%%%02X", static_cast<BYTE>(*c));
        file += std::isalnum(static_cast<BYTE>(*c)) || *c == '_' || *c == '-' ? std::string(1, *c) : code;
    }
    return platform::RunFolder() / (file + ".mutex");
}

HANDLE HoldMutex(LPCSTR name, bool create) {
    const platform::RunLock oneStep;
    // Read access is enough to lock the file of another user's program.
    const int file = open(MutexFile(name).c_str(), O_RDONLY | O_CLOEXEC | (create ? O_CREAT : 0), 0666);
    if (file < 0) { // a program that can write no file here gets to know it by its own files, not by a held mutex
        SetLastError(create ? ERROR_SUCCESS : ERROR_FILE_NOT_FOUND);
        return create ? platform::AddHandle(std::make_shared<Mutex>(file)) : nullptr;
    }
    const bool existed = flock(file, LOCK_EX | LOCK_NB) != 0;
    if (!existed && !create) {
        close(file);
        SetLastError(ERROR_FILE_NOT_FOUND);
        return nullptr;
    }
    flock(file, LOCK_SH);
    SetLastError(existed && create ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return platform::AddHandle(std::make_shared<Mutex>(file));
}

} // namespace

namespace platform {

HANDLE AddHandle(std::shared_ptr<Object> object) {
    Handles& all = AllHandles();
    const std::lock_guard guard(all.lock);
    all.next += 4;
    all.objects[all.next] = std::move(object);
    return reinterpret_cast<HANDLE>(all.next);
}

std::size_t OpenHandles() {
    Handles& all = AllHandles();
    const std::lock_guard guard(all.lock);
    return all.objects.size();
}

std::shared_ptr<Object> FindObject(HANDLE handle) {
    if (handle == CurrentThread) return Current().object;
    Handles& all = AllHandles();
    const std::lock_guard guard(all.lock);
    const auto found = all.objects.find(reinterpret_cast<std::uintptr_t>(handle));
    if (found != all.objects.end()) return found->second;
    SetLastError(ERROR_INVALID_HANDLE);
    return nullptr;
}

} // namespace platform

BOOL CloseHandle(HANDLE handle) {
    Handles& all = AllHandles();
    std::shared_ptr<Object> object; // goes after the lock: its end may take a while
    const std::lock_guard guard(all.lock);
    const auto found = all.objects.find(reinterpret_cast<std::uintptr_t>(handle));
    if (found == all.objects.end()) {
        SetLastError(ERROR_INVALID_HANDLE);
        return FALSE;
    }
    object = std::move(found->second);
    all.objects.erase(found);
    return TRUE;
}

BOOL DuplicateHandle(HANDLE, HANDLE from, HANDLE, HANDLE* to, DWORD, BOOL, DWORD) {
    auto object = platform::FindObject(from);
    if (!object) return FALSE;
    *to = platform::AddHandle(std::move(object));
    return TRUE;
}

std::uintptr_t _beginthreadex(void*, unsigned, unsigned (*start)(void*), void* argument, unsigned, unsigned* id) {
    auto object = std::make_shared<Thread>();
    DWORD newId = 0;
    auto lock = platform::LockWaits();
    try {
        object->thread = std::thread([&newId, object, start, argument]() mutable {
            {
                const auto guard = platform::LockWaits();
                newId = GetCurrentThreadId();
                Current().object = std::move(object);
                platform::WakeAll();
            }
            start(argument);
        });
    } catch (const std::system_error&) {
        SetLastError(ERROR_NOT_ENOUGH_MEMORY);
        return 0;
    }
    platform::WaitUntil(lock, std::nullopt, [&] { return newId != 0; });
    if (id) *id = newId;
    return reinterpret_cast<std::uintptr_t>(platform::AddHandle(object));
}

DWORD GetCurrentThreadId() {
    thread_local const DWORD id = static_cast<DWORD>(gettid());
    return id;
}

HANDLE GetCurrentThread() { return CurrentThread; }
HANDLE GetCurrentProcess() { return CurrentProcess; }
BOOL SetThreadPriority(HANDLE, int) { return TRUE; }

HANDLE CreateEventA(void*, BOOL manualReset, BOOL signalled, LPCSTR) {
    return platform::AddHandle(std::make_shared<Event>(manualReset, signalled));
}

BOOL SetEvent(HANDLE event) {
    const auto found = platform::Find<Event>(event);
    if (!found) return FALSE;
    const auto guard = platform::LockWaits();
    found->signalled = true;
    if (found->waiters > 0) platform::WakeAll(); // else each command would wake every thread that sleeps
    return TRUE;
}

BOOL ResetEvent(HANDLE event) {
    const auto found = platform::Find<Event>(event);
    if (!found) return FALSE;
    const auto guard = platform::LockWaits();
    found->signalled = false;
    return TRUE;
}

HANDLE CreateSemaphoreA(void*, LONG count, LONG maximum, LPCSTR) {
    if (maximum > 0 && count >= 0 && count <= maximum)
        return platform::AddHandle(std::make_shared<Semaphore>(count, maximum));
    SetLastError(ERROR_INVALID_PARAMETER);
    return nullptr;
}

BOOL ReleaseSemaphore(HANDLE semaphore, LONG count, LONG* previous) {
    const auto found = platform::Find<Semaphore>(semaphore);
    if (!found) return FALSE;
    const auto guard = platform::LockWaits();
    if (count <= 0 || count > found->maximum - found->count) {
        SetLastError(count <= 0 ? ERROR_INVALID_PARAMETER : ERROR_TOO_MANY_POSTS);
        return FALSE;
    }
    if (previous) *previous = found->count;
    found->count += count;
    platform::WakeAll();
    return TRUE;
}

HANDLE CreateMutexA(void*, BOOL, LPCSTR name) {
    return name ? HoldMutex(name, true) : platform::AddHandle(std::make_shared<Mutex>(-1));
}

HANDLE OpenMutexA(DWORD, BOOL, LPCSTR name) { return HoldMutex(name, false); }

DWORD WaitForSingleObject(HANDLE handle, DWORD milliseconds) {
    const auto object = platform::FindObject(handle);
    if (!object) return WAIT_FAILED;
    auto lock = platform::LockWaits();
    ++object->waiters;
    const bool came =
        platform::WaitUntil(lock, platform::Deadline(milliseconds), [&] { return object->IsSignalled(); });
    --object->waiters;
    if (!came) return WAIT_TIMEOUT;
    object->Consume();
    lock.unlock();
    object->AfterWait();
    return WAIT_OBJECT_0;
}

void InitializeCriticalSection(CRITICAL_SECTION* section) {
    pthread_mutexattr_t recursive;
    pthread_mutexattr_init(&recursive);
    pthread_mutexattr_settype(&recursive, PTHREAD_MUTEX_RECURSIVE);
    pthread_mutex_init(&section->mutex, &recursive);
    pthread_mutexattr_destroy(&recursive);
}

void EnterCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_lock(&section->mutex); }
void LeaveCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_unlock(&section->mutex); }
void DeleteCriticalSection(CRITICAL_SECTION* section) { pthread_mutex_destroy(&section->mutex); }
