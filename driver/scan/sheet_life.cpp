#include "driver/scan/sheet_life.h"
#include "driver/scan/rescan/rescan_commands.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/sdk_driver.h"

namespace {
bool KeepsSize(Driver& d) { return IsSizeFoundOnce(d) && d.m_bScanAheadActive; }

SideOfSheet SizeAlone(const SideOfSheet& side) { return {.area = side.area, .areaInImage = side.areaInImage}; }

SheetInWork NextSheet(Driver& d) {
    SheetInWork next;
    if (!KeepsSize(d)) return next;
    next.m_Sides = {SizeAlone(d.m_Sides.front), SizeAlone(d.m_Sides.back)};
    next.m_HardPaperSizeDetect = d.m_HardPaperSizeDetect;
    std::ranges::copy(d.m_SizeDetectMargins, next.m_SizeDetectMargins);
    return next;
}

// The scanner has taken the next sheet in by itself, unless this one was scanned in a form of its own: for a prescan,
// or to find the size of all.
bool IsNextSheetScanned(Driver& d, SideEnd end) {
    if (!d.m_bScanAheadActive) return false;
    if (end == SideEnd::Blank) return d.m_bBatchMode;
    const ScannerState& state = d.m_ScannerState;
    return state.Is(bSizeHoldsForAll) || !(state.Is(bPreScanDoneYes) || KeepsSize(d));
}

// The page loop has told its window only to the settings that held until now.
void TakeWindowOfPageLoop(Driver& d) {
    if (d.m_bScanning) d.Window = d.m_nWindow;
}

void SheetIsDone(Driver& d, SideEnd end) {
    const bool isNextScanned = IsNextSheetScanned(d, end), keepsSize = KeepsSize(d),
               cameAsScanned = d.m_bComesAsScanned;
    d.Sheet() = NextSheet(d);
    if (isNextScanned) return d.MarkSidesInProcess(d.m_bBothSides, d.m_bKor_Front);
    if (end != SideEnd::Blank) d.m_ReSampling = ReSampling::Open; // a blank sheet is followed by others like it
    d.AllReset(keepsSize ? bSizeHoldsForAll : 0u, FlagsOfOneScan);
    if (!cameAsScanned) return;
    TakeWindowOfPageLoop(d);
    d.TakeSettings();
}
} // namespace

void SideIsDone(Driver& d, bool front, SideEnd end) {
    FrontBackFlags& toCome = d.m_PageProcessingSides;
    toCome.of(front) = false;
    ReSamplingEnd(d, front);
    const bool keepsSize = IsSizeFoundOnce(d);
    SideOfSheet& side = d.m_Sides.of(front);
    side = keepsSize ? SizeAlone(side) : SideOfSheet();
    d.m_Patch.EndSide();
    d.m_bPageFed = false;
    if (d.RecognizeDirection != 0) d.RecognizedAngle = Turn().AsSetting();
    if (keepsSize && !d.m_ScannerState.Is(bSizeHoldsForAll)) d.MirrorDetectedArea();
    if (toCome.IsNone()) SheetIsDone(d, end);
}

bool IsBetweenSides(Driver& d) { return d.m_bBothSides && d.m_PageProcessingSides.IsOne(); }
bool IsSideWaiting(Driver& d) { return d.m_ScannerState.Is(bScan) && d.m_PageProcessingSides.IsAny(); }
bool IsSentForGood(Driver& d) { return d.m_ScannerState.Is(bScan) && !d.IsReSampled(); }

void PagesAreLost(Driver& d) {
    d.DataErase(BothSidesOfSheet);
    d.m_ReSampling = ReSampling::Open;
}

void SheetIsGone(Driver& d) {
    PagesAreLost(d);
    d.m_nSheetLostBy = 0;
    d.Sheet() = {};
    d.m_bScanTypeLocked = false;
    d.AllReset(0, AllScannerFlags);
}

// What the scanner keeps is sent again as it is now wanted, and a sheet that is only loaded waits for its scan. One
// that was sent for good comes with the settings of its scan. Either ends its batch: the next sheet is scanned anew.
void BeginSheetAnew(Driver& d) {
    const bool isScanned = d.m_ScannerState.Is(bScan);
    d.m_bBatchMode = d.m_bScanAheadActive = false;
    if (IsSentForGood(d)) {
        d.m_bComesAsScanned = true;
        return TakeWindowOfPageLoop(d);
    }
    if (!isScanned && !d.m_bPageFed) return d.InitializeScanner();
    SheetInWork same;
    same.m_bPageFed = d.m_bPageFed;
    same.m_PageProcessingSides = d.m_PageProcessingSides;
    // The host has been told of it, or the side that bears the code is out already.
    if (d.m_Patch.DoOwnPagesFollow() || IsBetweenSides(d)) same.m_Patch = d.m_Patch;
    if (isScanned) {
        d.DataErase(BothSidesOfSheet);
        d.AllReset(0, bReSamplingScan | bReSamplingParameterSet);
    } else {
        SheetIsGone(d);
    }
    d.Sheet() = same;
}
