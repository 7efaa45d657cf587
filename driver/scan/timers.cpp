#include "driver/scan/timers.h"
#include "platform/windows.h"

// A deadline beyond the counter's end would look like one that is long past: such a timer stays off.
void CTimeoutTimer::SetTime() {
    const unsigned now = GetTickCount();
    m_dwDeadline = now + m_dwDuration;
    m_bArmed = now < m_dwDeadline;
}
bool CTimeoutTimer::IsRunning() { return m_bArmed = m_bArmed && GetTickCount() < m_dwDeadline; }

void CPanelWaitTimer::Start(int feeding, int value) {
    const unsigned now = GetTickCount();
    m_lFeeding = feeding;
    m_lValue = value;
    m_dwDeadline = now + m_dwLimit;
    m_bArmed = now < m_dwDeadline;
}
void CPanelWaitTimer::ClearTimer() {
    m_bArmed = false;
    m_lFeeding = -1;
    m_lValue = 0;
    m_dwDeadline = 0;
}
bool CPanelWaitTimer::IsRunning() {
    if (m_bArmed && GetTickCount() < m_dwDeadline) return true;
    ClearTimer();
    return false;
}
