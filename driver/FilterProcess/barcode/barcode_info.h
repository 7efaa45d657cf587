// What the maker's barcode library is to look for on a page side
#pragma once
#include "platform/makers/korbar.h"

using BAR_TYPE_INFO = korbar::TypeInfo;

// Owns its list of symbologies. The search area is in pixels of the page.
struct DETECT_BARCODE_INFO : korbar::Request {
    DETECT_BARCODE_INFO() = default;
    DETECT_BARCODE_INFO(const DETECT_BARCODE_INFO&) = delete;
    ~DETECT_BARCODE_INFO();
};

class BarTypeC;
bool IsLibraryBarType(int code);
int CountLibraryBarTypes(BarTypeC& types); // 0 while barcode reading is off
