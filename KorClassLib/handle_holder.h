// Owns one kernel handle; INVALID_HANDLE_VALUE when it holds none
#pragma once
#include "platform/windows.h"
#include <utility>

class CHandleHolder {
public:
    explicit CHandleHolder(HANDLE handle = INVALID_HANDLE_VALUE) : m_hHandle(handle) {}
    CHandleHolder(CHandleHolder&& other) noexcept : m_hHandle(std::exchange(other.m_hHandle, INVALID_HANDLE_VALUE)) {}
    CHandleHolder& operator=(CHandleHolder&& other) noexcept {
        std::swap(m_hHandle, other.m_hHandle);
        return *this;
    }
    ~CHandleHolder() { Close(); }

    HANDLE Get() const { return m_hHandle; }
    bool IsInvalid() const { return m_hHandle == INVALID_HANDLE_VALUE; }
    void Attach(HANDLE handle) {
        Close();
        m_hHandle = handle;
    }
    bool Close() { // false: the system refused, and the handle is still held
        if (!IsInvalid() && !CloseHandle(m_hHandle)) return false;
        m_hHandle = INVALID_HANDLE_VALUE;
        return true;
    }

private:
    HANDLE m_hHandle;
};
