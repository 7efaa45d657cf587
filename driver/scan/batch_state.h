// What holds for a whole batch of sheets
#pragma once
#include "driver/scan/page_sides.h"
#include "driver/scan/scan_records.h"
#include <atomic>
#include <vector>

// The scan thread's, and between two scans the host's. What is atomic is shared while a scan runs.
struct BatchState {
    std::atomic<bool> m_bEnding = false;             // EndDriver runs: every thread gives up
    std::atomic<bool> m_bInScanPages = false;        // the scan thread is in ScanPages
    std::atomic<bool> m_bScanBatchFinish = false;    // the batch is being ended: a stop comes too late
    std::atomic<bool> m_bInScanPageLoaded = false;   // the host's thread answers the question for paper
    int m_lLastScanError = 0;                        // of the last step; a batch and a page begin with 0
    bool m_bOwnJobSepTold = false;                   // the next module has heard a separator's mode, not the host's
    int m_lScanAheadPagesLeft = 0;                   // images that the host still wants; 0: no limit
    unsigned short m_wMaxDocuments = 0;              // sheets for which the scanner was asked; 0: no limit
    std::atomic<bool> m_bBatchMode = false;          // the scanner feeds the next sheet by itself
    std::atomic<bool> m_bScanAheadActive = false;    // ScanAhead as this scan began
    std::atomic<bool> m_bEndsScanAhead = false;      // the host has switched it off while sheets are scanned ahead
    std::atomic<unsigned> m_lBatchStartTime = 0;     // 0 behind the first page
    std::atomic<unsigned> m_lLastPageTime = 0;       // when the host last took a page
    std::atomic<bool> m_bSidesShareSettings = false; // IsFrontBackSameSetting as the last step found it
    std::atomic<bool> m_bScanTypeLocked = false;     // ScanType stays as it is while a sheet is loaded for it
    std::vector<BatchScanSize> m_lpBatchScanSize;    // of each window, the front's first, for RestoreScanArea
    int m_lBatchScanSizeRotation = 0;                // the TagRotationPage for which they hold
    ImageParameterRecord m_LastImageParameter;       // as TakeSettings found them, to see whether they have changed
};
