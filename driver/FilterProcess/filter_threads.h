// The threads that work on scanned pages
#pragma once
#include "driver/FilterProcess/filter_context.h"
#include "sdklib/queues.h"
#include "platform/windows.h"
#include <atomic>
#include <memory>

class BarcodeLibrary;

struct FilterThreads {
    SDKQueueC m_qExtInfo;
    HANDLE m_hFilterThread = nullptr;
    std::atomic<unsigned long> m_dwFilterThreadId = 0;
    std::atomic<bool> m_bFilterThreadDied = false;
    FilterContext m_FilterContexts[2]; // of the filter thread, and of all others
    HANDLE m_hBarcodeThread = nullptr, m_hBarcodeReady = nullptr;
    unsigned long m_dwBarcodeThreadId = 0;
    std::shared_ptr<BarcodeLibrary> m_pBarcodeLibrary; // of all drivers together
};
