// The queues between the threads of a scan, with their flow control
#pragma once
#include "sdklib/messages.h"
#include <condition_variable>
#include <deque>
#include <mutex>

class SDKQueueC {
public:
    using Yield = long (*)(); // the host's callback, at least every 100 ms while its thread waits

    SDKQueueC() = default;
    SDKQueueC(const SDKQueueC&) = delete;
    virtual ~SDKQueueC() = default;
    virtual MsgPtr GetBuffer(bool wait = true, Yield yield = nullptr); // null: empty, and no wait was asked
    virtual void PutBuffer(MsgPtr message);
    virtual bool IsEmpty();
    virtual void Clear(); // drops all messages; the queue can be used again
    virtual void Close(); // wakes all who wait and lets nobody wait any more, until Clear
protected:
    std::mutex m_Lock;
    std::condition_variable m_Changed;
    std::deque<MsgPtr> m_Messages;
    bool m_bClosed = false;
};

// Holds the writer back while the reader is behind by more than the limit of data bytes.
class SDKFlowQueueC : public SDKQueueC {
public:
    MsgPtr GetBuffer(bool wait = true, Yield yield = nullptr) override;
    void PutBuffer(MsgPtr message) override; // -4526 when the scan was closed while it waited
    void Clear() override;
    void SetMaxBytes(unsigned long limit);
private:
    unsigned long m_dwBytes = 0, m_dwMaxBytes = 0;
};

// Also holds the writer back while it is too many windows ahead of the host.
class SDKScanAheadQueueC : public SDKFlowQueueC {
public:
    void PutBuffer(MsgPtr message) override;
    void Clear() override;
    void SetMaxWindows(long limit);
    void FinishedWindow(); // the host has taken a window
private:
    long m_lWindows = 0, m_lMaxWindows = 0;
};
