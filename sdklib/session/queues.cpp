#include "sdklib/session/queues.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include <algorithm>
#include <chrono>
#include <cstring>
#include <new>
#include <optional>

using std::chrono::milliseconds;

namespace {
unsigned DataSize(const SDKMsgC& message) {
    return message.GetMsgType() == SDK_MSG_DATA ? static_cast<const SDKMsgDataC&>(message).GetSize() : 0;
}

void LogTaken(int category, const SDKQueueC* queue, const SDKMsgC& message) {
    const int type = message.GetMsgType();
    SDKDebugPrint(category, "SDKQueueC(%p)::GetBuffer() returning %p\n", queue, &message);
    SDKDebugPrint(category, "pTemp->GetType() = %d\n", type);
    const char* const name = GetMsgTypeName(type) + std::strlen("SDK_MSG_");
    const int length = static_cast<int>(std::strcspn(name, ","));
    if (type == SDK_MSG_TAG_LONG) {
        const auto& tag = static_cast<const SDKMsgTagLongC&>(message);
        SDKDebugPrint(category, "SDKQueueC(%p)::GetBuffer returning %.*s wTag=0x%x  lValue=%d\n", queue, length, name,
                      tag.m_wTagId, tag.m_lValue);
    } else if (type == SDK_MSG_TAG_ASCII) {
        const auto& tag = static_cast<const SDKMsgTagAsciiC&>(message);
        SDKDebugPrint(category, "SDKQueueC(%p)::GetBuffer returning %.*s wTag=0x%x  lpcValue=%s\n", queue, length, name,
                      tag.m_wTagId, tag.m_Text.c_str());
    } else
        SDKDebugPrint(category, "SDKQueueC(%p)::GetBuffer returning %.*s\n", queue, length, name);
}
} // namespace

void SDKQueueC::ThrowClosed() { ThrowError(PixError::Cancelled); }

bool SDKQueueC::EndsWait(const Yield& yield, int logCategory) {
    SDKDebugPrint(logCategory, "SDKQueueC(%p)::GetBuffer About to yield\n", this);
    const int answer = yield();
    SDKDebugPrint(logCategory, "SDKQueueC(%p)::GetBuffer Yield returned %d\n", this, answer);
    if (answer >= 0) return answer > 0;
    SDKDebugPrint(logCategory, "SDKQueueC(%p)::GetBuffer got %d from lpfnYield; throwing\n", this, answer);
    ThrowError(answer);
}

MsgPtr SDKQueueC::GetBuffer(int timeout, const Yield& yield, int logCategory) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end = Clock::now() + milliseconds(timeout);
    const auto ready = [this] { return m_bClosed || !m_Messages.empty(); };
    for (;;) {
        if (yield && EndsWait(yield, logCategory)) return nullptr;
        std::unique_lock lock(m_Lock);
        if (!yield && timeout < 0)
            m_Arrived.wait(lock, ready);
        else {
            const Clock::time_point next = yield ? Clock::now() + milliseconds(100) : end;
            m_Arrived.wait_until(lock, timeout < 0 ? next : std::min(next, end), ready);
        }
        if (!m_Messages.empty()) {
            MsgPtr message = std::move(m_Messages.front());
            m_Messages.pop_front();
            lock.unlock();
            LogTaken(logCategory, this, *message);
            return message;
        }
        if (m_bClosed && timeout != AtOnce) ThrowClosed();
        if (timeout >= 0 && Clock::now() >= end) {
            SDKDebugPrint(logCategory, "SDKQueueC(%p)::GetBuffer timed out; returning NULL\n", this);
            return nullptr;
        }
    }
}

void SDKQueueC::Append(MsgPtr message) {
    SDKDebugPrint(GeneralLog, "SDKQueueC(%p)::PutBuffer(%p) called\n", this, message.get());
    m_Messages.push_back(std::move(message));
    m_Arrived.notify_one();
    SDKDebugPrint(GeneralLog, "SDKQueueC(%p)::PutBuffer(%p) returning w/m_Head = %p\n", this, m_Messages.back().get(),
                  m_Messages.front().get());
}

void SDKQueueC::PutBuffer(MsgPtr message) {
    const std::lock_guard lock(m_Lock);
    Append(std::move(message));
}

bool SDKQueueC::IsEmpty() {
    const std::lock_guard lock(m_Lock);
    return m_Messages.empty();
}

void SDKQueueC::Clear() {
    std::optional<std::deque<MsgPtr>> dropped; // ends after the lock
    try {
        dropped.emplace();
    } catch (const std::bad_alloc&) { // even an empty one needs memory, and destructors clear queues
    }
    const std::lock_guard lock(m_Lock);
    dropped ? dropped->swap(m_Messages) : m_Messages.clear();
    ResetCounts();
    m_Taken.notify_all();
}

void SDKQueueC::Close() {
    const std::lock_guard lock(m_Lock);
    m_bClosed = true;
    m_Arrived.notify_all();
    m_Taken.notify_all();
}

void SDKQueueC::Open() {
    const std::lock_guard lock(m_Lock);
    m_bClosed = false;
}

bool SDKQueueC::IsClosed() {
    const std::lock_guard lock(m_Lock);
    return m_bClosed;
}

MsgPtr SDKFlowQueueC::GetBuffer(int timeout, const Yield& yield, int logCategory) {
    MsgPtr message = SDKQueueC::GetBuffer(timeout, yield, logCategory);
    if (const unsigned size = message ? DataSize(*message) : 0) {
        const std::lock_guard lock(m_Lock);
        m_dwBytes -= size;
        m_Taken.notify_one();
    }
    return message;
}

void SDKFlowQueueC::PutBuffer(MsgPtr message) {
    const unsigned size = DataSize(*message);
    std::unique_lock lock(m_Lock);
    Append(std::move(message));
    m_dwBytes += size;
    if (size == 0 || m_dwBytes <= m_dwMaxBytes) return;
    SDKDebugPrint(GeneralLog, "Buffer = %u; Pausing\n", m_dwBytes);
    WaitForReader(lock, [this] { return m_dwBytes <= m_dwMaxBytes; });
    SDKDebugPrint(GeneralLog, "Buffer == %u; Restarting\n", m_dwBytes);
}

void SDKFlowQueueC::SetMaxBytes(unsigned limit) {
    const std::lock_guard lock(m_Lock);
    m_dwMaxBytes = limit;
}

SDKFlowQueueC::Load SDKFlowQueueC::GetLoad() {
    const std::lock_guard lock(m_Lock);
    return {m_dwBytes, m_dwMaxBytes};
}

bool SDKFlowQueueC::IsFull() {
    const Load load = GetLoad();
    return load.bytes > load.limit;
}

void SDKScanAheadQueueC::PutBuffer(MsgPtr message) {
    const bool windowDone = message->GetMsgType() == SDK_MSG_WINDOW_DONE;
    if (message->GetMsgType() == SDK_MSG_WINDOW_START) {
        const std::lock_guard lock(m_Lock);
        ++m_lWindowsAhead;
    }
    SDKFlowQueueC::PutBuffer(std::move(message));
    if (!windowDone) return;
    std::unique_lock lock(m_Lock);
    SDKDebugPrint(GeneralLog, "Window Done; PageScannedAhead = %d; Pause?\n", m_lWindowsAhead);
    WaitForReader(lock, [this] { return m_lWindowsLeft > 0; });
    --m_lWindowsLeft;
    SDKDebugPrint(GeneralLog, "Window Done Continuing\n");
}

void SDKScanAheadQueueC::ResetCounts() {
    SDKFlowQueueC::ResetCounts();
    m_lWindowsLeft = m_lWindowLimit - 1;
    m_lWindowsAhead = 0;
}

void SDKScanAheadQueueC::SetWindowLimit(int limit) {
    const std::lock_guard lock(m_Lock);
    m_lWindowLimit = std::max(limit, 1);
    m_lWindowsLeft = m_lWindowLimit - 1;
}

void SDKScanAheadQueueC::FinishedWindow() {
    const std::lock_guard lock(m_Lock);
    if (m_lWindowsLeft < m_lWindowLimit) ++m_lWindowsLeft;
    if (m_lWindowsAhead > 0) --m_lWindowsAhead;
    SDKDebugPrint(GeneralLog, "FinishedWindow; PagesScannedAhead = %d\n", m_lWindowsAhead);
    m_Taken.notify_one();
}

int SDKScanAheadQueueC::GetWindowsAhead() {
    const std::lock_guard lock(m_Lock);
    return m_lWindowsAhead;
}
