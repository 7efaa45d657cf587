// What the maker's barcode library is to look for on a page side
#pragma once
#include "platform/windows.h"

struct BAR_TYPE_INFO {
    unsigned dwBarType = 0, dwOptions = 0;
    unsigned dwCodabarMethod = 0; // 4 modulus 16, 7 7DR
};
static_assert(sizeof(BAR_TYPE_INFO) == 12);

struct DETECT_BARCODE_INFO {
    DETECT_BARCODE_INFO() = default;
    DETECT_BARCODE_INFO(const DETECT_BARCODE_INFO&) = delete;
    ~DETECT_BARCODE_INFO();

    unsigned dwSize = sizeof(DETECT_BARCODE_INFO);
    void* lpImage = nullptr; // set before each call of the library
    unsigned dwReserved = 0;
    unsigned dwFlags = 1; // 2: only in rcSearchArea
    unsigned dwMaxCount = 0;
    unsigned dwBarTypeCount = 0;
    BAR_TYPE_INFO* lpBarTypeInfo = nullptr; // its own
    RECT rcSearchArea{};                    // pixels of the scan
    unsigned dwOrientation = 0;             // 1: 0 degrees, 2: 90 degrees
};
static_assert(sizeof(void*) != 4 || sizeof(DETECT_BARCODE_INFO) == 48);

class BarTypeC;
bool IsLibraryBarType(int code);
int CountLibraryBarTypes(BarTypeC& types); // 0 while barcode reading is off
