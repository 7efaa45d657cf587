// Notices: each looks at the side that the scanner keeps for one thing, in a copy of its own
#pragma once

class CPageImageBuffer;
class SDK_DRIVERC;

enum class Notice {
    Direction = 7,
    Size = 20,
    PatchCode = 40,
    BlankSkip = 60,  // leaves its copy in the side's buffer
    Thumbnail = 100, // only asks for the image; no scan needs it
};

// False: no setting asks for an analysis, and nothing was done. prescan: a size by the scanner needs no page image.
bool ReScanNotice(SDK_DRIVERC& driver, Notice notice, bool prescan = false);
void ReScanDirectionNotice(SDK_DRIVERC& driver);
void ReScanPreScanNotice(SDK_DRIVERC& driver, CPageImageBuffer& page); // the page itself; no scan needs it

bool IsCopyAsFed(SDK_DRIVERC& driver);      // the scanner turns no image before size and direction are known
bool IsDirectionFound(SDK_DRIVERC& driver); // of the side in work; never for a thread that does not scan
