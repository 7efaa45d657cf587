// Front and back of a sheet
#pragma once
#include "driver/scan/rescan/multi_scan_state.h"
#include "driver/scan/sides.h"
#include <vector>

enum DuplexType { EachLine = 1, EachByte = 2, EachSideAStream = 4 }; // how both sides share the scanner's data

// The scan thread's, and between two scans the host's
struct PageSides {
    bool m_bKor_Front = false; // side in work
    bool m_bBothSides = false;
    bool m_bNextPageFront = false;
    FrontBackFlags m_ReSamplingSides;
    FrontBackFlags m_PageProcessingSides;
    MultiScanState m_MultiScanState;
    std::vector<bool> m_bMulti_ReSamplingAutoSizeOnly; // by window, those of the front first
    Sides<int> m_lUpperOffset, m_lLowerOffset;
    int m_lFrontBackOffset = 0;
};
