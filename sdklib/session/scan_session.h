// One scan: its threads, queues, held message and flags
#pragma once
#include "platform/windows.h"
#include "sdklib/stream/scan_stream.h"
#include <atomic>

class SDKDriverBaseC;

struct ScanSession {
    enum ScanState { ScanIdle, ScanStart, ScanTags, ScanData };
    // Where the host stands. Its thread alone changes this; a stop on the scan thread logs it.
    class HostsPlace {
    public:
        operator ScanState() const { return m_State; }
        void operator=(ScanState next) {
            m_State = next;
            ++m_nSteps;
        }
        // Whoever has called the host sees here whether it has gone on meanwhile, with messages of its own.
        unsigned CountSteps() const { return m_nSteps; }

    private:
        std::atomic<ScanState> m_State = ScanIdle;
        unsigned m_nSteps = 0;
    } m_ScanState;

    // Threads. Each handle stays until the thread is joined.
    std::atomic<HANDLE> m_hScanThread = nullptr; // messages may come from any thread, and ask for it
    HANDLE m_hIsisFilterThread = nullptr, m_hCustomFilterThread = nullptr, m_hPostFilterThread = nullptr;
    std::atomic<unsigned> m_dwScanThreadId = 0; // whose settings are the scan copies
    std::atomic<bool> m_bScanning = false;
    std::atomic<bool> m_bFilterThreadActive = false, m_bCustomFilterThreadActive = false;
    std::atomic<bool> m_bPostFilterThreadActive = false;
    bool m_bUseAdditionalFilterThread = false;
    bool m_bUsePostFilterThread = false;
    HANDLE m_hScanStartedEvent = nullptr, m_hComReleasedEvent = nullptr; // only with a filter chain

    // Queues: scan thread, then the filter threads that take part, then the host
    ScanStream m_qScan;
    SDKFlowQueueC m_qDriver, m_qExtra, m_qPost;
    SDKQueueC m_qNextPage; // settings that hold from the next sheet on
    SDKQueueC *m_pqAppQueue = nullptr, *m_pqFilterGet = nullptr, *m_pqExtraGet = nullptr, *m_pqPostGet = nullptr;

    // The host's side
    MsgPtr m_pHeldMsg;                       // taken, but not used up
    int m_lToldWidth = 0, m_lToldLength = 0; // of the page whose settings were forwarded last
    unsigned m_dwLastNoPageTick = 0;
    unsigned m_dwPagesDiscarded = 0;
    int (*m_lpfnYield)() = nullptr;

    // Requests to the scan thread
    std::atomic<bool> m_bScanCancel = false; // the filter threads ask too: only Join takes it back
    std::atomic<bool> m_bScanStop = false;
    enum ScanFlag : unsigned { FromStackQuestion = 0x1000, FromPageStart = 0x2000 }; // which message started it
    unsigned m_dwScanFlags = 0;
    int m_dwPagesToScan = 0;

    // Where the page loop begins. A sheet that the scanner keeps gives the sides for which it was scanned, each in
    // windows of its own, whatever ScanType says by now.
    enum NextSide { FromFeeder, OnlyOneOfKeptSheet, FirstOfKeptSheet, SecondOfKeptSheet };

    // The page loop's own. Behind a separator it can leave out the sheet's image, and simulate an empty feeder.
    int m_iNumberOfPages = 0, m_nDetectJobSep = 0; // sides that are still to come, -1 without limit; JobSep
    int m_lPagesScanned = 0;
    int m_nWindow = 0; // 0: the whole page; above: front, below: back
    bool m_bWindowsSwitchable = false;
    bool m_bContinueBatch = false, m_bContinuePage = false;
    bool m_bDuplexScanType = false, m_bFront = false;
    bool m_bEjectSeparator = false, m_bSimulateBatchSep = false, m_bSimulateNopage = false;

    // The question for paper, or the end of a stack, has found the next page: it stays here until the host opens it.
    bool IsPageWaiting() const { return m_pHeldMsg && m_pHeldMsg->GetMsgType() == SDK_MSG_WINDOW_START; }

    // As the host sees it: the thread of a scan that it has read to the end may still be on its way out.
    bool IsScanOpen() const { return m_bScanning && m_ScanState != ScanIdle; }

    // This is "the thread that scans", to which all that is known of batch and sheet belongs: the one that runs a step
    // of a scan, be it the scan thread or the host's. Between scans it is whoever asks, but for a guest.
    bool OwnsScan() const {
        const unsigned owner = m_dwScanThreadId;
        return owner != 0 ? owner == GetCurrentThreadId() : !m_bScanning && !t_bGuest;
    }
    static thread_local bool t_bGuest; // this thread calls in beside the host, which may begin a scan at any moment
    // The host's thread runs a step of a scan itself. Messages can still come, from a window that waits for a person.
    bool IsHostInStep() const { return m_dwScanThreadId != 0 && !m_hScanThread; }
    static bool IsSessionThread(); // this thread is the scan thread or a filter thread

    ScanSession() = default;
    ScanSession(const ScanSession&) = delete;
    ~ScanSession() {
        Join();
        FreeSpareBlocks();
    }

    // Starts the scan thread, and before it the filter threads that take part. The session is as Join left it.
    void Launch(SDKDriverBaseC& driver, bool hasFilterChain);
    // Cancels what still runs; nobody waits in a queue any more, who has to gets PixError::Cancelled. Returns when all
    // threads have ended, and leaves nothing of the scan behind.
    void Join();

private:
    void ConnectQueues(bool hasFilterChain);
};
