// What the maker's barcode library is to look for on a page side
#pragma once
#include "platform/makers/korbar.h"
#include <memory>

using BAR_TYPE_INFO = korbar::TypeInfo;

// Owns its list of symbologies. The search area is in pixels of the page.
struct DETECT_BARCODE_INFO : korbar::Request {
    DETECT_BARCODE_INFO() = default;
    DETECT_BARCODE_INFO(const DETECT_BARCODE_INFO&) = delete;
    ~DETECT_BARCODE_INFO();
};

class SDK_DRIVERC;
std::unique_ptr<DETECT_BARCODE_INFO> BuildBarcodeInfo(SDK_DRIVERC& driver); // null: nothing to read on the side in work
