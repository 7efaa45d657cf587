// Measures a piece of work for the log
#pragma once
#include "platform/windows.h"

class CPerfStopwatch {
public:
    void Start() { QueryPerformanceCounter(&m_Start); }
    void Stop() { QueryPerformanceCounter(&m_Stop); }
    long long GetElapsedMicroseconds() const { // from Start to Stop
        LARGE_INTEGER frequency{};
        QueryPerformanceFrequency(&frequency);
        return (m_Stop.QuadPart - m_Start.QuadPart) * 1'000'000 / frequency.QuadPart;
    }

private:
    LARGE_INTEGER m_Start{}, m_Stop{};
};
