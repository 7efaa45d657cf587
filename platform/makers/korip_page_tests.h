// korip's questions about a whole page: is it blank, and which patch code does it show
#pragma once
#include "platform/makers/korip.h"
#include "platform/windows.h"

namespace korip {

struct BlankPageRecord {
    unsigned size = sizeof(BlankPageRecord);
    int unused1[2]{};
    int slice = 0; // between dark and light grey
    int unused2 = 0;
    short limit = 0, denominator = 0; // the share of black pixels that a blank page may have
    int invert = 0;                   // 1: black is a set bit, or a grey below the slice; 0: the opposite
};
static_assert(sizeof(BlankPageRecord) == 28);
inline constexpr ExportName<int(const IMAGEINFO*, const BlankPageRecord*)> IsBlankPageEx2{"IsBlankPageEx2"}; // 0: no

enum Edge : int { TopEdge, RightEdge, BottomEdge, LeftEdge };

struct PatchRecord {
    unsigned size = sizeof(PatchRecord);
    int threshold = 0;
    RECT area{};        // of the image; without its right and bottom border
    int edge = TopEdge; // the bars run along it and are read from it inward
    int allowed = 0;    // bit 0 for code 1, and so on
    int code = 0;       // the answer: 1 to 6 for the patches I, II, III, IV, T and VI; 0: none
};
static_assert(sizeof(PatchRecord) == 36);
// The image has 1 bit a pixel, and a set bit is black. 0: the record has the answer.
inline constexpr ExportName<int(const IMAGEINFO*, PatchRecord*)> DetectPatchCode{"DetectPatchCode"};
// In pixels: how deep the band along an edge is, what stays free at both its ends, and how far from the edge it starts
inline constexpr ExportName<void(int xResolution, int yResolution, int* depth, int* side, int* start)>
    GetPatchSearchArea{"GetPatchSearchArea"};

} // namespace korip
