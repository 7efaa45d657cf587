#include "sdklib/session/scan_session.h"
#include "KorClassLib/throw_error.h"
#include "sdklib/debug_log.h"
#include "sdklib/driver_base.h"

namespace {
bool TryPutLast(SDKQueueC& queue, int code) noexcept {
    try {
        if (code == 0)
            queue.PutBuffer(std::make_unique<SDKMsgScanDoneC>());
        else
            queue.PutBuffer(std::make_unique<SDKMsgErrorC>(code));
        return true;
    } catch (...) {
        return false;
    }
}

// The queue's reader must learn of the end. When not even the spare blocks' memory is enough to tell it, the closed
// queue does, but that reads as a cancel.
void PutLast(SDKQueueC& queue, int code) noexcept {
    if (TryPutLast(queue, code)) return;
    FreeSpareBlocks();
    if (!TryPutLast(queue, code)) queue.Close();
}

void ScanPagesThread(SDKDriverBaseC& driver) {
    SetThreadPriority(GetCurrentThread(), THREAD_PRIORITY_TIME_CRITICAL);
    driver.m_dwScanThreadId = GetCurrentThreadId();
    if (driver.m_hScanStartedEvent) SetEvent(driver.m_hScanStartedEvent);
    int code = 0;
    bool isEndTold = false;
    try {
        driver.ScanPages(driver.m_dwPagesToScan, driver.m_dwScanFlags);
        SDKDebugPrint(ScanLog, "ScanPagesThread finishing with ScanDone message\n");
    } catch (...) {
        code = CaughtError();
        SDKDebugPrint(ScanLog, "ScanPagesThread finishing with Error %d\n", code);
        isEndTold = code == 0;
    }
    driver.m_dwScanThreadId = 0;
    driver.m_bScanning = false; // a host that has read the last message may change settings at once
    if (!isEndTold) PutLast(driver.m_qScan, code);
    if (driver.m_hComReleasedEvent) {
        SDKDebugPrint(ScanLog, "Scan Thread waiting for IP thread to uninitialize COM");
        WaitForSingleObject(driver.m_hComReleasedEvent, INFINITE);
        SDKDebugPrint(ScanLog, "Scan Thread done waiting for IP thread to uninitilize COM");
    }
    driver.FreeTagScanCopies();
    SDKDebugPrint(ScanLog, "ScanPagesThread now really returning.\n");
}

template <void (SDKDriverBaseC::*Body)(), SDKFlowQueueC ScanSession::*Output>
void FilterThread(SDKDriverBaseC& driver) {
    try {
        (driver.*Body)();
    } catch (...) {
        PutLast(driver.*Output, CaughtError());
    }
}

thread_local bool t_bSessionThread = false;

using ThreadBody = void (*)(SDKDriverBaseC&);

template <ThreadBody Body> void StartThread(auto& thread, SDKDriverBaseC& driver) {
    const auto start = [](void* argument) -> unsigned {
        t_bSessionThread = true;
        Body(*static_cast<SDKDriverBaseC*>(argument));
        return 0;
    };
    thread = reinterpret_cast<HANDLE>(_beginthreadex(nullptr, 0, start, &driver, 0, nullptr));
    if (!thread) ThrowError(PixError::NoMemory);
}

void CloseAndForget(auto& handle) {
    if (handle) CloseHandle(handle);
    handle = nullptr;
}
void JoinThread(auto& thread) {
    if (thread) WaitForSingleObject(thread, INFINITE);
    CloseAndForget(thread);
}
} // namespace

thread_local bool ScanSession::t_bGuest = false;
bool ScanSession::IsSessionThread() { return t_bSessionThread; }

// Each stage reads what the one before it writes.
void ScanSession::ConnectQueues(bool hasFilterChain) {
    SDKQueueC* last = &m_qScan;
    const auto connect = [&last](bool takesPart, SDKQueueC*& input, SDKQueueC& output) {
        input = takesPart ? std::exchange(last, &output) : nullptr;
    };
    connect(m_bUseAdditionalFilterThread, m_pqExtraGet, m_qExtra);
    connect(hasFilterChain, m_pqFilterGet, m_qDriver);
    connect(m_bUsePostFilterThread, m_pqPostGet, m_qPost);
    m_pqAppQueue = last;
}

void ScanSession::Launch(SDKDriverBaseC& driver, bool hasFilterChain) {
    m_qScan.SetWindowLimit(driver.m_lScanAheadWindows);
    for (SDKFlowQueueC* queue : {static_cast<SDKFlowQueueC*>(&m_qScan), &m_qExtra, &m_qDriver, &m_qPost}) {
        queue->SetMaxBytes(driver.m_dwQueueByteLimit);
        queue->Open();
    }
    ConnectQueues(hasFilterChain);
    try {
        if (hasFilterChain) {
            m_hScanStartedEvent = CreateEventA(nullptr, TRUE, FALSE, nullptr);
            m_hComReleasedEvent = CreateEventA(nullptr, TRUE, FALSE, nullptr);
            StartThread<FilterThread<&SDKDriverBaseC::FilterPages, &ScanSession::m_qDriver>>(m_hIsisFilterThread,
                                                                                             driver);
        }
        if (m_bUseAdditionalFilterThread) {
            SDKDebugPrint(GeneralLog, "StartPage starting additional filter thread");
            StartThread<FilterThread<&SDKDriverBaseC::CustomFilterPages, &ScanSession::m_qExtra>>(m_hCustomFilterThread,
                                                                                                  driver);
        }
        if (m_bUsePostFilterThread) {
            SDKDebugPrint(GeneralLog, "StartPage starting post filter thread");
            StartThread<FilterThread<&SDKDriverBaseC::PostFilterPages, &ScanSession::m_qPost>>(m_hPostFilterThread,
                                                                                               driver);
        }
        SDKDebugPrint(GeneralLog, "StartPage starting scan thread with dwPagesToScan = %d", m_dwPagesToScan);
        StartThread<ScanPagesThread>(m_hScanThread, driver);
    } catch (...) {
        Join();
        throw;
    }
}

void ScanSession::Join() {
    m_bScanCancel = true;
    SDKFlowQueueC* const queues[] = {&m_qScan, &m_qExtra, &m_qDriver, &m_qPost};
    for (SDKFlowQueueC* queue : queues) queue->Close();
    if (m_hScanStartedEvent) SetEvent(m_hScanStartedEvent);
    JoinThread(m_hScanThread);
    for (HANDLE* filter : {&m_hIsisFilterThread, &m_hCustomFilterThread, &m_hPostFilterThread}) JoinThread(*filter);
    CloseAndForget(m_hScanStartedEvent);
    CloseAndForget(m_hComReleasedEvent);
    for (SDKFlowQueueC* queue : queues) queue->Clear();
    m_qNextPage.Clear();
    m_pHeldMsg.reset();
    m_bScanning = m_bScanCancel = false;
}
