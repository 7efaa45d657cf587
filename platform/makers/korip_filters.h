// The filters of korip. Each answers 1, or 0 and an error for IpGetLastError. A record begins with its size; pHandle is
// the library's, until the record's release function is called.
#pragma once
#include "platform/makers/korip.h"

namespace korip {

// ---- Grey to 1 bit; a set bit is black ----
enum BinalizeMode : int { FixedThreshold, ErrorDiffusion };
struct BinalizeRecord {
    unsigned dwSize = sizeof(BinalizeRecord);
    int lMode = FixedThreshold;
    int lSlice = 0, lSecondSlice = 0; // grey below it is black
    int lLevel = 0;
    void* pHandle = nullptr;
};
static_assert(sizeof(void*) != 4 || sizeof(BinalizeRecord) == 24);
inline constexpr FilterName<BinalizeRecord> BinalizeRectEx{"BinalizeRectEx"};
inline constexpr ExportName<int(BinalizeRecord*)> CreateBinalizeHandle{"CreateBinalizeHandle"},
    ReleaseBinalizeHandle{"ReleaseBinalizeHandle"};
inline constexpr ExportName<int(int brightness)> BrightnessToSlicelevel{"BrightnessToSlicelevel"};

// The next two look at the 3 x 3 pixels around each. In bands they are one line late: the first band gives one line
// fewer than it has, the last one more, and the destination's height tells how many. It may be the source's pixels.

// ---- Median of 8-bit samples, grey or pixel by pixel ----
struct MedianRecord {
    unsigned dwSize = sizeof(MedianRecord);
    int lMode = 0;
    int lLevel = 0;
    void* pHandle = nullptr;
};
static_assert(sizeof(void*) != 4 || sizeof(MedianRecord) == 16);
inline constexpr FilterName<MedianRecord> MedianFunc{"MedianFunc"}, MedianFuncStart{"MedianFuncStart"},
    MedianFuncCont{"MedianFuncCont"}, MedianFuncFinish{"MedianFuncFinish"};
inline constexpr ExportName<int(MedianRecord*)> CreateMedianFuncHandle{"CreateMedianFuncHandle"},
    ReleaseMedianFuncHandle{"ReleaseMedianFuncHandle"};

// ---- Cleaning of 1-bit images ----
enum BinFilterMode : int {
    EraseNotches = 0x3,    // single pixels that stand out of a straight edge, or are missing in it
    EraseDots = 0xC,       // single pixels, black or white, with the other colour all around
    WidenThinLines = 0x300 // black of one pixel's width gets a second, to the right or below
};
struct BinFilterRecord {
    unsigned dwSize = sizeof(BinFilterRecord);
    int lMode = 0;
    int lReserved[2]{};
    void* pHandle = nullptr;
};
static_assert(sizeof(void*) != 4 || sizeof(BinFilterRecord) == 20);
inline constexpr FilterName<BinFilterRecord> BinFilter{"BinFilter"}, BinFilterStart{"BinFilterStart"},
    BinFilterCont{"BinFilterCont"}, BinFilterEnd{"BinFilterEnd"};
inline constexpr ExportName<int(BinFilterRecord*)> ReleaseBinFilterHandle{"ReleaseBinFilterHandle"};

// ---- What a histogram tells; bin 0 is black. These two report no errors. ----
enum NegaPosi : int { Positive = 1, Negative = 2 };
struct JudgeRecord {
    unsigned dwSize = sizeof(JudgeRecord);
    const unsigned* pBins = nullptr;
    unsigned dwBinCount = 0;
    int lReserved[3]{};
};
static_assert(sizeof(void*) != 4 || sizeof(JudgeRecord) == 24);
inline constexpr ExportName<int(JudgeRecord*)> NegaPosiJudge{"NegaPosiJudge"}; // Positive for a light page, else 0

struct ExposureRecord {
    unsigned dwSize = sizeof(ExposureRecord);
    const unsigned* pBins = nullptr;
    unsigned dwBinCount = 0;
    int lReserved[2]{};
    int lNegaPosi = 0, lFaint = 0;
};
static_assert(sizeof(void*) != 4 || sizeof(ExposureRecord) == 28);
// 255 less the grey that parts print from paper best
inline constexpr ExportName<int(ExposureRecord*)> Hist2Brightness{"Hist2Brightness"};

} // namespace korip
