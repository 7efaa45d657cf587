#include "driver/scan/timeout_timer.h"
#include "platform/windows.h"

// A deadline beyond the counter's end would look like one that is long past.
void CTimeoutTimer::SetTime() {
    const unsigned now = GetTickCount(), deadline = now + m_dwDuration;
    m_dwDeadline = now < deadline ? deadline : Off;
}

// It disarms the deadline that it has seen: another thread may have set a new one meanwhile.
bool CTimeoutTimer::IsRunning() {
    unsigned deadline = m_dwDeadline;
    if (GetTickCount() < deadline) return true;
    m_dwDeadline.compare_exchange_strong(deadline, Off);
    return false;
}
