// The text that the driver prints into the image of one page, and where
#pragma once

struct ADDONINFO {
    long lScannerOffsetX = 0, lScannerOffsetY = 0, lPaperOffsetX = 0, lPaperOffsetY = 0;
    long lEndorserAddonType = 0, lDocumentOrientation = 0, lEndorserOrientation = 0, lEndorserCharacterOrder = 0;
    long lFont = 0;
    unsigned char bEndorserSmallFont = 0;
    char stAddString[103]{}; // at most 99 characters
};
static_assert(sizeof(ADDONINFO) == 140);
