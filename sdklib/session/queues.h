// The queues between the threads of a scan, with their flow control. Each has one writer and one reader.
#pragma once
#include "sdklib/debug_log.h"
#include "sdklib/session/messages.h"
#include <condition_variable>
#include <functional>
#include <mutex>

class SDKQueueC {
public:
    // Called before each wait and every 100 ms of it. A negative answer is thrown, a positive one ends the wait.
    using Yield = std::function<int()>;
    static constexpr int Forever = -1, AtOnce = 0;

    SDKQueueC() = default;
    SDKQueueC(const SDKQueueC&) = delete;
    virtual ~SDKQueueC() = default;
    // Null when nothing came in this time; PixError::Cancelled when the queue is closed and empty
    virtual MsgPtr GetBuffer(int milliseconds = Forever, const Yield& yield = {}, int logCategory = FilterLog);
    virtual void PutBuffer(MsgPtr message);
    virtual bool IsEmpty();
    virtual void Clear(); // drops all messages; a writer that waits for room goes on
    void Close();         // wakes all who wait, and lets nobody wait any more
    void Open();
    bool IsClosed();

protected:
    void Append(MsgPtr message); // this and the next under the lock
    virtual void ResetCounts() {}
    // Ends the writer's wait also when the queue is closed, with PixError::Cancelled. The message stays in the queue.
    template <class Condition> void WaitForReader(std::unique_lock<std::mutex>& lock, Condition mayGoOn) {
        m_Taken.wait(lock, [&] { return m_bClosed || mayGoOn(); });
        if (!mayGoOn()) ThrowClosed();
    }
    std::mutex m_Lock;
    std::condition_variable m_Arrived, m_Taken;
    std::deque<MsgPtr> m_Messages;
    bool m_bClosed = false;

private:
    [[noreturn]] static void ThrowClosed();
    bool EndsWait(const Yield& yield, int logCategory);
};

// Holds the writer back while more data bytes than the limit wait for the reader.
class SDKFlowQueueC : public SDKQueueC {
public:
    MsgPtr GetBuffer(int milliseconds = Forever, const Yield& yield = {}, int logCategory = FilterLog) override;
    void PutBuffer(MsgPtr message) override;
    void SetMaxBytes(unsigned limit); // 0 at first: one data message at a time
    bool IsFull();                    // the writer waits
    struct Load {
        unsigned bytes, limit;
    };
    Load GetLoad();

protected:
    void ResetCounts() override { m_dwBytes = 0; }

private:
    unsigned m_dwBytes = 0, m_dwMaxBytes = 0;
};

// Also holds the writer back when it has finished as many windows ahead of the host as the limit says.
class SDKScanAheadQueueC : public SDKFlowQueueC {
public:
    void PutBuffer(MsgPtr message) override;
    void SetWindowLimit(int limit);
    void FinishedWindow(); // the host has used up a window
    int GetWindowsAhead(); // begun by the scanner and not yet used up by the host
protected:
    void ResetCounts() override;

private:
    int m_lWindowLimit = 1, m_lWindowsLeft = 0; // that may be finished without waiting
    int m_lWindowsAhead = 0;
};
