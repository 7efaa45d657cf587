// korbar.dll finds and reads the barcodes of a 1-bit image in which a set bit is black
#pragma once
#include "platform/makers/export_name.h"
#include "platform/makers/image_header.h"
#include "platform/windows.h"

namespace korbar {

inline constexpr char FileName[] = "korbar.dll";

enum Type : unsigned {
    Ean8 = 1,
    Ean13 = 2,
    Code39 = 3,
    Interleaved25 = 4,
    Codabar = 12,
    UpcE = 13,
    Code93 = 14,
    Code128 = 15,
    UpcA = 18,
    AllTypes = 23,
    Pdf417 = 31
};
enum Option : unsigned {
    Addon2 = 0x1, // an add-on of that length comes behind a blank; a code without one is read too
    Addon5 = 0x2,
    CheckDigit = 0x4, // a code whose last character does not fit is not reported
    PutOutCheckDigit = 0x8,
    StartAndStop = 0x10,
    Header = 0x20, // the first digit of a UPC
    FullAscii = 0x40,
    AutoAddon = 0x80 // of either length
};
enum CodabarMethod : unsigned { Modulus16 = 4, Remainder7 = 7 };
enum Flag : unsigned { Search = 0x1, OnlyInArea = 0x2 };
enum Orientation : unsigned { Lying = 0x1, Standing = 0x2 }; // read along the lines, or across them

struct TypeInfo {
    unsigned dwBarType = 0, dwOptions = 0, dwCodabarMethod = 0;
};
static_assert(sizeof(TypeInfo) == 12);

struct Request {
    unsigned dwSize = sizeof(Request);
    const IMAGEINFO* lpImage = nullptr;
    unsigned dwReserved = 0;
    unsigned dwFlags = Search;
    unsigned dwMaxCount = 0;
    unsigned dwBarTypeCount = 0;
    TypeInfo* lpBarTypeInfo = nullptr;
    RECT rcSearchArea{};
    unsigned dwOrientation = 0;
};
static_assert(sizeof(void*) != 4 || sizeof(Request) == 48);

struct Item {
    int type;
    const char* text;
    RECT place; // pixels of the image
};
static_assert(sizeof(void*) != 4 || sizeof(Item) == 24);

inline constexpr int NoMemory = -1;

struct Result { // the items are the library's until KorBarReleaseInfoA
    unsigned size = sizeof(Result);
    int count = 0; // or NoMemory
    Item* items = nullptr;
};
static_assert(sizeof(void*) != 4 || sizeof(Result) == 12);

using DebugProc = void (*)(const char* text);

inline constexpr ExportName<int()> KorBarEnabled{"KorBarEnabled"}; // 0: yes
inline constexpr ExportName<int(const Request*, Result*)> KorBarDetectBarcodeA{"KorBarDetectBarcodeA"};
inline constexpr ExportName<int(Result*)> KorBarReleaseInfoA{"KorBarReleaseInfoA"};
inline constexpr ExportName<int(DebugProc)> KorBarSetDebugProcA{"KorBarSetDebugProcA"};
inline constexpr ExportName<void()> KorBarEnterRunZone{"KorBarEnterRunZone"}, KorBarLeaveRunZone{"KorBarLeaveRunZone"};

} // namespace korbar
