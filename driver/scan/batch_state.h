// What holds for a whole batch of sheets
#pragma once
#include "driver/scan/page_sides.h"
#include "driver/scan/scan_records.h"
#include <atomic>
#include <vector>

// The scan thread's, and between two scans the host's. What is atomic is shared while a scan runs.
struct BatchState {
    std::atomic<bool> m_bEnding = false;
    std::atomic<bool> m_bInScanPages = false;
    std::atomic<bool> m_bScanBatchFinish = false;
    std::atomic<bool> m_bInScanPageLoaded = false;
    int m_lLastScanError = 0;
    int m_lStepArgument = 0;
    int m_lDetectJobSepMode = 0, m_lSavedDetectJobSep = 0;
    int m_lScanAheadPagesLeft = 0;
    unsigned short m_wMaxDocuments = 0;
    std::atomic<bool> m_bBatchMode = false;
    std::atomic<bool> m_bScanAheadActive = false;
    std::atomic<unsigned> m_lBatchStartTime = 0;
    std::atomic<unsigned> m_lLastPageTime = 0;
    std::atomic<bool> m_bSidesShareSettings = false;
    std::atomic<bool> m_bScanTypeLocked = false;
    std::vector<BatchScanSize> m_lpBatchScanSize;
    int m_lBatchScanSizeRotation = 0;
    ImageParameterRecord m_LastImageParameter;
};
