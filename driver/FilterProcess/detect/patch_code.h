// Patch codes: the four thick bars along an edge by which a sheet says that it separates two jobs
#pragma once
#include "KorClassLib/image_info.h"

enum PatchCode : int { PATCH_II = 9, PATCH_III = 10, PATCH_TRANSFER = 11, PATCH_I = 24, PATCH_IV = 25, PATCH_VI = 26 };
// The sheet is the first page of the new job. The other three only separate, as DetectJobSep says.
constexpr bool StartsJobItself(int code) { return code == PATCH_I || code == PATCH_II || code == PATCH_III; }

struct PatchSearch {
    int xRes = 0, yRes = 0;
    int pageWidth = 0, pageLength = 0, pageOrientation = 0; // pixels; the orientation is only for the log
    int xPos = 0, yPos = 0, width = 0, length = 0;          // the image on that page
    int detOrientation = 0;                                 // the edge: 1 top, 2 right, 3 bottom, 4 left
    int patchTypes = 0;                                     // a bit for each of I, II, III, IV, T and VI
};

// The bar type of the patch in a 1-bit image, or 0. The image takes the resolution of the search.
int DetectPatchCode(CImageInfo& page, const PatchSearch& search, int marginMillimetres);
