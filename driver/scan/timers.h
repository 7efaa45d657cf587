// Timers that are asked, not waited for
#pragma once
#include <atomic>

class CTimeoutTimer {
public:
    void SetDuration(unsigned milliseconds) { m_dwDuration = milliseconds; }
    void SetTime(); // a deadline that wraps leaves the timer unarmed
    bool IsRunning();
    bool IsArmed() const { return m_bArmed; }
    void Stop() { m_bArmed = false; }

private:
    bool m_bArmed = false;
    unsigned m_dwDuration = 0, m_dwDeadline = 0;
};

// How long a scan waits at the panel for the next sheet of manual feeding. The scan thread starts it, others ask.
class CPanelWaitTimer {
public:
    void SetLimit(unsigned milliseconds) { m_dwLimit = milliseconds; }
    void Start(int feeding, int value);
    void ClearTimer();
    bool IsArmed() const { return m_bArmed; }
    bool IsRunning(); // the first question after the deadline disarms it
    int GetFeeding() const { return m_lFeeding; }
    int GetValue() const { return m_lValue; }

private:
    std::atomic<int> m_lFeeding = -1, m_lValue = 0;
    std::atomic<bool> m_bArmed = false;
    std::atomic<unsigned> m_dwLimit = 10000, m_dwDeadline = 0;
};
