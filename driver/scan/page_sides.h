// Front and back of a sheet
#pragma once
#include "driver/sides.h"
#include <vector>

class SDK_DRIVERC;

enum DuplexType { EachLine = 1, EachByte = 2, EachSideAStream = 4 }; // how both sides share the scanner's data

struct ChosenSide {
    bool isFront, bothSides;
};
ChosenSide ChooseSide(SDK_DRIVERC& driver); // to scan next: the one still to come of the sheet in work, else the first
bool IsLastWindowOfSide(SDK_DRIVERC& driver);

// The scan thread's, and between two scans the host's
struct PageSides {
    bool m_bKor_Front = false; // side in work
    bool m_bBothSides = false;
    FrontBackFlags m_ReSamplingSides;                  // front: decided for this scan; both: its sheets are re-sampled
    std::vector<bool> m_bMulti_ReSamplingAutoSizeOnly; // by window, those of the front first
};
