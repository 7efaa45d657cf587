// The barcode library wants a thread of its own, with COM and a message loop. A driver keeps one from start to end.
#pragma once
#include "driver/FilterProcess/barcode/barcode_info.h"
#include "driver/FilterProcess/libraries/barcode_detect.h"
#include "KorClassLib/handle_holder.h"
#include <functional>
#include <memory>
#include <optional>

// All that a search needs. The two threads share it: the reader may still be at work when nobody waits any more.
struct BARCODE_REQUEST {
    explicit BARCODE_REQUEST(std::shared_ptr<const DETECT_BARCODE_INFO> wanted)
        : pWanted(std::move(wanted)), search(*pWanted) {}

    const std::shared_ptr<const DETECT_BARCODE_INFO> pWanted; // owns the list of symbologies
    korbar::Request search;                                   // of the present pass
    CBarcodeDetect detector{&search};
    ImagePtr pImage;
    CHandleHolder hDone;
    int nResult = 0;
};

class BarcodeThread {
public:
    BarcodeThread(); // one that could not be started finds nothing
    BarcodeThread(const BarcodeThread&) = delete;
    ~BarcodeThread(); // a reader that does not come back is left to finish by itself

    // How many barcodes the request's detector now holds. Nothing: the time is up, or the caller gave up; it may then
    // no longer touch the request.
    std::optional<int> Read(const std::shared_ptr<BARCODE_REQUEST>& request, const std::function<bool()>& givesUp);

private:
    struct Shared;
    static unsigned Run(void* shared);

    std::shared_ptr<Shared> m_pShared;
    CHandleHolder m_hBarcodeThread;
    unsigned m_dwBarcodeThreadId = 0;
};
