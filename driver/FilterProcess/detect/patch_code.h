// Patch codes: the four thick bars along an edge by which a sheet says that it separates two jobs
#pragma once
#include "driver/turn.h"
#include "KorClassLib/image_info.h"

enum PatchCode : int { PATCH_II = 9, PATCH_III = 10, PATCH_TRANSFER = 11, PATCH_I = 24, PATCH_IV = 25, PATCH_VI = 26 };
// The sheet is the first page of the new job. The other three only separate, as DetectJobSep says.
constexpr bool StartsJobItself(int code) { return code == PATCH_I || code == PATCH_II || code == PATCH_III; }

struct PatchSearch {
    int sheetWidth = 0, sheetLength = 0; // pixels; the image begins in their corner
    Turn sheet;                          // as it was fed: only for the log
    Turn edge;                           // along which the code lies; the top one is upright
    int patchTypes = 0;                  // a bit for each of I, II, III, IV, T and VI
};

// The bar type of the patch in a 1-bit image, or 0
int DetectPatchCode(const CImageInfo& image, const PatchSearch& search, int marginMillimetres);
