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

enum class ReSampling { Open, Off, On }; // whether the sheets of this scan are re-sampled: decided once

// The scan thread's, and between two scans the host's
struct PageSides {
    bool m_bKor_Front = false; // side in work
    bool m_bBothSides = false;
    ReSampling m_ReSampling = ReSampling::Open;
    std::vector<bool> m_bMulti_ReSamplingAutoSizeOnly; // by window, those of the front first
    bool IsReSampled() const { return m_ReSampling == ReSampling::On; }
};
