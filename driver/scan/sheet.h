// The sheet in work: from its way into the scanner until its last page is out
#pragma once
#include "driver/FilterProcess/filter_parameter.h"
#include "driver/scan/geometry/geometry_records.h"
#include "driver/scan/rescan/multi_scan_state.h"
#include "driver/scan/scan_records.h"
#include "driver/sides.h"
#include <optional>

// The scan thread's, and between two scans the host's. Nothing clears a part of it: the moments in sheet_life.h make it
// new.
struct SheetInWork {
    bool m_bPageFed = false;              // loaded, for the page that comes next
    FrontBackFlags m_PageProcessingSides; // scanned, and still to come
    bool m_bReSamplingNotErase = false;   // the host was told of a separator: the sheet's own pages follow
    bool m_bComesAsScanned = false; // with the settings of its scan: they have changed, but the scanner has it no more

    // What was found on it
    MultiScanState m_MultiScanState;
    CHardPaperSize m_HardPaperSizeDetect;
    Rational m_SizeDetectMargins[4]; // left, top, right, bottom; inches
    Sides<DetectedArea> m_DetectedArea;
    Sides<DirectionResult> m_DirectionResult;
    PatchResult m_PatchResult, m_ReScanPatchResult;
    int m_lDeferredPatchCode = 0; // told behind the second side
    bool m_bSeparatorDetected = false;
    bool m_bSeparatorBothSides = false;                    // it is ejected: its other side gives no page either
    std::optional<FilterParameter> m_SeparatorForwardTags; // for the page behind the separator
};
