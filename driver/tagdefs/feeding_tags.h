// Separation, feeding and reading of sheets, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"

struct FeedingTags {
    explicit FeedingTags(Driver& driver);
    LongTag JobSepDetected, DetectJobSep, DocumentPlace, TwainScanTypeAuto, TwainDocumentPlace, ScanningSide;
    LongTag ScanAheadEx, ManualFeedEx, ManualFeedDlg, FeedOption, NotSeparateButton, TagBlankSkip;
    LongTag BlankSkipCompatible;
    RationalTag BlankSkipSlice;
    LongTag BlankSkipSliceEx, BlankSkipSliceCompatible, ReverseScanType, TagReadPage, ScanSide, TagScanWait;
    LongTag TagScanWaitDlg, TagBatchPartition;
};
