// A timer that is asked, not waited for
#pragma once
#include <atomic>

// Any thread may start, stop and ask it.
class CTimeoutTimer {
public:
    void SetDuration(unsigned milliseconds) { m_dwDuration = milliseconds; }
    void SetTime(); // a deadline that wraps leaves the timer off
    bool IsArmed() const { return m_dwDeadline != Off; }
    bool IsRunning(); // the first question after the deadline disarms it
    void Stop() { m_dwDeadline = Off; }

private:
    static constexpr unsigned Off = 0;
    std::atomic<unsigned> m_dwDuration = 0, m_dwDeadline = Off;
};
