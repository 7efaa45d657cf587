// The maker's adaptive binarisation: each pixel is judged against the paper around it
#pragma once
#include "platform/makers/export_name.h"

namespace lvlib32 {

inline constexpr char FileName[] = "lvlib32.dll";
inline constexpr char WindowClass[] = "CCIcon", WindowTitle[] = "Orvik Lumivane"; // shown while it is loaded

struct Parameters {
    int lBitsPerPixel; // of the source
    int lSwitches[5];
    float fFactors[3];
    int lLevels[4];
};
static_assert(sizeof(Parameters) == 52);

// The lines of both end on whole 4 bytes. 0 is black in both.
struct Images {
    const unsigned char* pGrey;
    unsigned char* pBits;
    int lWidth, lHeight;
};
static_assert(sizeof(void*) != 4 || sizeof(Images) == 16);

// What the others answer when they fail is not known.
inline constexpr ExportName<int()> StartLMVNJOB32{"StartLMVNJOB32"}; // the job; 0: none
inline constexpr ExportName<int(int job, const Parameters*)> SetLMVNParameter32{"SetLMVNParameter32"};
inline constexpr ExportName<int(int job, const Images*)> LMVNBinarize32{"LMVNBinarize32"};
inline constexpr ExportName<int(int job)> EndLMVNJOB32{"EndLMVNJOB32"};
inline constexpr ExportName<int()> LMVNVersion32{"LMVNVersion32"};

} // namespace lvlib32
