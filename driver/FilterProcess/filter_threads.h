// The threads that work on scanned pages
#pragma once
#include "sdklib/session/queues.h"
#include <atomic>
#include <memory>

class BarcodeLibrary;
class BarcodeThread;

// The filter thread works with these. The host's thread makes and ends the two for barcodes, while no scan runs.
struct FilterThreads {
    SDKQueueC m_qExtInfo; // messages for the host that wait until the page's data are through
    std::shared_ptr<BarcodeThread> m_pBarcodeThread; // from the start of the driver to its end
    std::atomic<unsigned> m_dwFilterThreadId = 0;
    std::shared_ptr<BarcodeLibrary> m_pBarcodeLibrary; // of all drivers together
};
