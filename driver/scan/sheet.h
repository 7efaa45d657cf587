// The sheet in work: from its way into the scanner until its last page is out
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "driver/scan/patch_sheet.h"
#include "driver/scan/rescan/window_walk.h"
#include "driver/scan/scan_records.h"
#include "driver/sides.h"

// What was found on one side
struct SideOfSheet {
    ScanAreaRecord area;
    DetectedArea areaInImage; // the same, found in the side's image
    DirectionResult direction;
    bool isJudged = false; // it is not blank
};

// The scan thread's, and between two scans the host's. The moments in sheet_life.h make a side or the whole sheet new.
struct SheetInWork {
    bool m_bPageFed = false;              // loaded, for the page that comes next
    FrontBackFlags m_PageProcessingSides; // scanned, and still to come
    bool m_bComesAsScanned = false; // with the settings of its scan: they have changed, but the scanner has it no more
    WindowWalk m_WindowWalk;

    // What was found on it
    Sides<SideOfSheet> m_Sides;
    CHardPaperSize m_HardPaperSizeDetect;
    Rational m_SizeDetectMargins[4]; // left, top, right, bottom; inches
    PatchSheet m_Patch;
};
