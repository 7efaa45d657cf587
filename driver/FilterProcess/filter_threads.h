// The threads that work on scanned pages
#pragma once
#include "driver/FilterProcess/filter_context.h"
#include "sdklib/session/queues.h"
#include <atomic>
#include <memory>

class BarcodeLibrary;

struct FilterThreads {
    SDKQueueC m_qExtInfo;
    std::atomic<unsigned> m_dwFilterThreadId = 0;
    FilterContext m_FilterContexts[2];                 // of the filter thread, and of all others
    std::shared_ptr<BarcodeLibrary> m_pBarcodeLibrary; // of all drivers together
};
