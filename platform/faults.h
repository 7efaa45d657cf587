// The faults that tests ask for, as the platform's own functions see them.
#pragma once
#include "platform/testing.h"

#include <mutex>
#include <utility>

namespace platform {

// What is planned for one kind of call
class PlannedFault {
public:
    void Once(DWORD error, int after = 0) { Plan(error, after, false); }
    void Lasting(DWORD error, int after) { Plan(error, after, true); }
    DWORD Take() {
        const std::lock_guard guard(m_lock);
        if (m_spared == 0) return m_lasts ? m_error : std::exchange(m_error, 0);
        --m_spared;
        return 0;
    }
    bool IsAhead() {
        const std::lock_guard guard(m_lock);
        return m_error && (m_spared > 0 || !m_lasts);
    }

private:
    void Plan(DWORD error, int spared, bool lasts) {
        const std::lock_guard guard(m_lock);
        m_error = error;
        m_spared = spared;
        m_lasts = lasts;
    }

    std::mutex m_lock;
    DWORD m_error = 0;
    int m_spared = 0;
    bool m_lasts = false;
};

bool AllocationFails();

// The error that this call shall give; 0: none.
DWORD TakeFault(FileCall call);
bool FileStepFails(); // and errno says why
LONG TakeFault(RegistryCall call);

} // namespace platform
