// The text that the driver prints into the image of one page, and where
#pragma once

struct ADDONINFO {
    int lScannerOffsetX = 0, lScannerOffsetY = 0, lPaperOffsetX = 0, lPaperOffsetY = 0;
    int lEndorserAddonType = 0, lDocumentOrientation = 0, lEndorserOrientation = 0, lEndorserCharacterOrder = 0;
    int lFont = 0;
    unsigned char bEndorserSmallFont = 0;
    char stAddString[103]{}; // at most 99 characters
};
static_assert(sizeof(ADDONINFO) == 140);
