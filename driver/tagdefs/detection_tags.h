// Counters, double feed, deskew and the limits of the feeder, in the order of the registry
#pragma once
#include "driver/tagdefs/member_tag.h"
#include <atomic>

struct DetectionTags {
    explicit DetectionTags(Driver& driver);
    LongTag AutoNewFile, TagBatchPartitionEx, TwainScanModeEx, FrontBack, TagScannedPageCount, TagFeedCount;
    LongTag FeederAlignment, DuplexOrientation, KorScanOrientation, DetectDoubleFeedThickness;
    LongTag DetectDoubleFeedLength, DetectDoubleFeedUltrasonic, DetectStaple, VerifyCount, DocumentDetected;
    LongTag AutoDeskew, DeskewEx, ScanMixture, FeederMaxWidth, FeederMaxLength;
    std::atomic<int> m_lScannedPageCount = 0, m_lFeedCount = 0; // of the two tags above
};
