#include "sdklib/queues.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include <algorithm>
#include <chrono>

using std::chrono::milliseconds;

void SDKQueueC::ThrowClosed() { ThrowError(-4526); }

MsgPtr SDKQueueC::GetBuffer(long timeout, Yield yield) {
    using Clock = std::chrono::steady_clock;
    const Clock::time_point end = Clock::now() + milliseconds(timeout);
    const auto ready = [this] { return m_bClosed || !m_Messages.empty(); };
    for (;;) {
        if (const long answer = yield ? yield() : 0; answer < 0) {
            SDKDebugPrint(1, "SDKQueueC::GetBuffer got %ld from lpfnYield; throwing\n", answer);
            ThrowError(answer);
        }
        std::unique_lock lock(m_Lock);
        if (!yield && timeout < 0) m_Arrived.wait(lock, ready);
        else {
            const Clock::time_point next = yield ? Clock::now() + milliseconds(100) : end;
            m_Arrived.wait_until(lock, timeout < 0 ? next : std::min(next, end), ready);
        }
        if (!m_Messages.empty()) {
            MsgPtr message = std::move(m_Messages.front());
            m_Messages.pop_front();
            return message;
        }
        if (m_bClosed && timeout != AtOnce) ThrowClosed();
        if (timeout >= 0 && Clock::now() >= end) return nullptr;
    }
}

void SDKQueueC::Append(MsgPtr message) {
    m_Messages.push_back(std::move(message));
    m_Arrived.notify_one();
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
    std::deque<MsgPtr> dropped;
    const std::lock_guard lock(m_Lock);
    dropped.swap(m_Messages);
    m_bClosed = false;
}

void SDKQueueC::Close() {
    const std::lock_guard lock(m_Lock);
    m_bClosed = true;
    m_Arrived.notify_all();
    m_Taken.notify_all();
}

static unsigned long DataSize(const SDKMsgC& message) {
    return message.GetMsgType() == SDK_MSG_DATA ? static_cast<const SDKMsgDataC&>(message).GetSize() : 0;
}

MsgPtr SDKFlowQueueC::GetBuffer(long timeout, Yield yield) {
    MsgPtr message = SDKQueueC::GetBuffer(timeout, yield);
    if (const unsigned long size = message ? DataSize(*message) : 0) {
        const std::lock_guard lock(m_Lock);
        m_dwBytes -= size;
        m_Taken.notify_one();
    }
    return message;
}

void SDKFlowQueueC::PutBuffer(MsgPtr message) {
    const unsigned long size = DataSize(*message);
    std::unique_lock lock(m_Lock);
    Append(std::move(message));
    m_dwBytes += size;
    if (size) WaitForReader(lock, [this] { return m_dwBytes <= m_dwMaxBytes; });
}

void SDKFlowQueueC::Clear() {
    SDKQueueC::Clear();
    const std::lock_guard lock(m_Lock);
    m_dwBytes = 0;
}

void SDKFlowQueueC::SetMaxBytes(unsigned long limit) {
    const std::lock_guard lock(m_Lock);
    m_dwMaxBytes = limit;
}

unsigned long SDKFlowQueueC::GetBytes() {
    const std::lock_guard lock(m_Lock);
    return m_dwBytes;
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
    WaitForReader(lock, [this] { return m_lWindowsLeft > 0; });
    --m_lWindowsLeft;
}

void SDKScanAheadQueueC::Clear() {
    SDKFlowQueueC::Clear();
    const std::lock_guard lock(m_Lock);
    m_lWindowsLeft = m_lWindowLimit - 1;
    m_lWindowsAhead = 0;
}

void SDKScanAheadQueueC::SetWindowLimit(long limit) {
    const std::lock_guard lock(m_Lock);
    m_lWindowLimit = std::max(limit, 1L);
    m_lWindowsLeft = m_lWindowLimit - 1;
}

void SDKScanAheadQueueC::FinishedWindow() {
    const std::lock_guard lock(m_Lock);
    if (m_lWindowsLeft < m_lWindowLimit) ++m_lWindowsLeft;
    if (m_lWindowsAhead > 0) --m_lWindowsAhead;
    m_Taken.notify_one();
}

long SDKScanAheadQueueC::GetWindowsAhead() {
    const std::lock_guard lock(m_Lock);
    return m_lWindowsAhead;
}
