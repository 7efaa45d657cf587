// One scan: its threads, queues, held message and flags
#pragma once
#include "platform/windows.h"
#include "sdklib/scan_stream.h"
#include <atomic>

struct ScanSession {
    enum { ScanIdle, ScanStart, ScanTags, ScanData } m_ScanState = ScanIdle;
    std::atomic<unsigned long> m_dwScanThreadId = 0;
    std::atomic<bool> m_bScanning = false;
    std::atomic<bool> m_bScanCancel = false;
    std::atomic<bool> m_bScanStop = false;
    std::atomic<bool> m_bFilterThreadActive = false, m_bCustomFilterThreadActive = false, m_bPostFilterThreadActive = false;
    bool m_bUseAdditionalFilterThread = false;
    bool m_bUsePostFilterThread = false;
    HANDLE m_hScanThread = nullptr; // joined, as the next three
    HANDLE m_hIsisFilterThread = nullptr, m_hCustomFilterThread = nullptr, m_hPostFilterThread = nullptr;
    HANDLE m_hScanStartedEvent = nullptr, m_hComReleasedEvent = nullptr;
    ScanStream m_qScan;
    SDKFlowQueueC m_qDriver, m_qExtra, m_qPost;
    SDKQueueC m_qNextPage;
    SDKQueueC *m_pqAppQueue = nullptr, *m_pqFilterGet = nullptr, *m_pqExtraGet = nullptr, *m_pqPostGet = nullptr;
    MsgPtr m_pHeldMsg;
    unsigned long m_dwHeldOffset = 0;
    unsigned long m_dwScanFlags = 0;
    long m_dwPagesToScan = 0;
    unsigned long m_dwLastNoPageTick = 0;
    unsigned long m_dwPagesDiscarded = 0;
    long (*m_lpfnYield)() = nullptr;
    long m_iNumberOfPages = 0, m_nDetectJobSep = 0;
    long m_lPagesScanned = 0;
    long m_nWindow = 0;
    bool m_bWindowsSwitchable = false;
    bool m_bContinueBatch = false, m_bFront = false;
    bool m_bContinuePage = false, m_bDuplexScanType = false, m_bEjectSeparator = false, m_bSimulateBatchSep = false, m_bSimulateNopage = false;
};
