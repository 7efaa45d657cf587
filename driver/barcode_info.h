// What the maker's barcode library is to look for on a page side
#pragma once
#include "platform/windows.h"

struct BAR_TYPE_INFO {
    unsigned long dwBarType = 0, dwOptions = 0;
    unsigned long dwCodabarMethod = 0; // 4 modulus 16, 7 7DR
};
static_assert(sizeof(BAR_TYPE_INFO) == 12);

struct DETECT_BARCODE_INFO {
    DETECT_BARCODE_INFO() = default;
    DETECT_BARCODE_INFO(const DETECT_BARCODE_INFO&) = delete;
    ~DETECT_BARCODE_INFO();

    unsigned long dwSize = 48;
    void* lpImage = nullptr; // set before each call of the library
    unsigned long dwReserved = 0;
    unsigned long dwFlags = 1; // 2: only in rcSearchArea
    unsigned long dwMaxCount = 0;
    unsigned long dwBarTypeCount = 0;
    BAR_TYPE_INFO* lpBarTypeInfo = nullptr; // its own
    RECT rcSearchArea{}; // pixels of the scan
    unsigned long dwOrientation = 0; // 1: 0 degrees, 2: 90 degrees
};
static_assert(sizeof(DETECT_BARCODE_INFO) == 48);

class BarTypeC;
bool IsLibraryBarType(long code);
long CountLibraryBarTypes(BarTypeC& types); // 0 while barcode reading is off
