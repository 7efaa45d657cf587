// The last step of a page on the filter thread: its barcodes follow its data to the host, and go into the log file
#pragma once
#include "driver/FilterProcess/filter_parameter.h"
#include "sdklib/session/messages.h"
#include <functional>
#include <string>

class BarcodeThread;
class CFilterParams;

// What the step needs of its driver
struct BarcodeContext {
    BarcodeThread& reader;
    std::function<bool()> givesUp; // asked while the reader works
    std::function<void(MsgPtr)> tellHost;
    std::string logFile; // empty: none
    bool hasScanner = true;
};

void FLTBarcode(const CImageInfo& page, const FilterParameter& parameter, CFilterParams* requests,
                const BarcodeContext& context);
