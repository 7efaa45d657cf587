// The maker's binarisation for text on shaded or coloured paper
#pragma once
#include "platform/makers/export_name.h"

namespace brindle {

inline constexpr char FileName[] = "Brindle_Ex.dll";

// Grey, 0 is black
struct Source {
    const unsigned char* pAddr;
    int nScanWidth, nLines;           // bytes a line, a multiple of 4
    int nLeft, nTop, nWidth, nHeight; // the part to work on
};
static_assert(sizeof(void*) != 4 || sizeof(Source) == 28);

// 1 bit, 0 is black
struct Destination {
    unsigned char* pAddr;
    int nSize, nScanWidth; // bytes in all, and a line
};
static_assert(sizeof(void*) != 4 || sizeof(Destination) == 12);

inline constexpr int Done = 1; // 0: failed
// The level goes from 50, the darkest page, to -50.
inline constexpr ExportName<int(Source, Destination, int level)> Brindle_Bina_Ex{"Brindle_Bina_Ex"};

} // namespace brindle
