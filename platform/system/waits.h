// Handles, and the one lock and clock behind everything that sleeps, waits or runs out.
#pragma once
#include "platform/windows.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <mutex>
#include <optional>

namespace platform {

// What a handle stands for. All operations but AfterWait are called with the wait lock held.
class Object {
public:
    virtual ~Object() = default;
    virtual bool IsSignalled() const { return true; }
    virtual void Consume() {} // a successful wait takes the signal
    virtual void AfterWait() {}
    int waiters = 0; // under the wait lock
};

HANDLE AddHandle(std::shared_ptr<Object> object);
std::shared_ptr<Object> FindObject(HANDLE handle); // null and ERROR_INVALID_HANDLE when there is none

template <class Type> std::shared_ptr<Type> Find(HANDLE handle) {
    auto found = std::dynamic_pointer_cast<Type>(FindObject(handle));
    if (!found) SetLastError(ERROR_INVALID_HANDLE);
    return found;
}

std::unique_lock<std::mutex> LockWaits();
void WakeAll(); // something that a wait looks at has changed

// Microseconds since the start of the clock.
std::int64_t Now();
SYSTEMTIME ToSystemTime(std::int64_t microsecondsSince1970, bool local);
std::optional<std::int64_t> Deadline(DWORD milliseconds); // none for INFINITE

// Waits until the condition holds (true) or the deadline has passed (false).
bool WaitUntil(std::unique_lock<std::mutex>& lock, std::optional<std::int64_t> deadline,
               const std::function<bool()>& condition);

} // namespace platform
