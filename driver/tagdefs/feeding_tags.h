// Separation, feeding and reading of sheets, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

// Values of ManualFeedEx, which folds NotSeparateButton and FeedOption
constexpr int StandardFeeding = 0, ManualFeeding = 1, PanelFeeding = 2, AutomaticFeeding = 3;

// Values of TagBatchPartition: what parts the batches
namespace BatchPartition {
enum : int { None, EveryStart, AtPanel };
}

// TagReadPage and ScanSide fold place, sides, their order and blank pages into one code. The back first, but not both
// sides: the back alone.
namespace SidesCode {
constexpr int BackFirst = 1, BothSides = 2, SkipBlank = 4, Folio = 8, Flatbed = 16, AutomaticPlace = 32;
}

struct FeedingTags {
    explicit FeedingTags(Driver& driver);
    LongTag JobSepDetected, DetectJobSep, DocumentPlace, TwainScanTypeAuto, TwainDocumentPlace, ScanningSide;
    LongTag ScanAheadEx, ManualFeedEx, ManualFeedDlg, FeedOption, NotSeparateButton, TagBlankSkip;
    LongTag BlankSkipCompatible;
    RationalTag BlankSkipSlice;
    LongTag BlankSkipSliceEx, BlankSkipSliceCompatible, ReverseScanType, TagReadPage, ScanSide, TagScanWait;
    LongTag TagScanWaitDlg, TagBatchPartition;
};
