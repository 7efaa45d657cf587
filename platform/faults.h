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
        const std::lock_guard guard(m_Lock);
        if (m_Spared == 0) return m_Lasts ? m_Error : std::exchange(m_Error, 0);
        --m_Spared;
        return 0;
    }
    bool IsAhead() {
        const std::lock_guard guard(m_Lock);
        return m_Error && (m_Spared > 0 || !m_Lasts);
    }

private:
    void Plan(DWORD error, int spared, bool lasts) {
        const std::lock_guard guard(m_Lock);
        m_Error = error;
        m_Spared = spared;
        m_Lasts = lasts;
    }

    std::mutex m_Lock;
    DWORD m_Error = 0;
    int m_Spared = 0;
    bool m_Lasts = false;
};

bool AllocationFails();

// The error that this call shall give; 0: none.
DWORD TakeFault(FileCall call);
bool FileStepFails(); // and errno says why
LONG TakeFault(RegistryCall call);

} // namespace platform
