// How far the scanner has come with the sheet in work
#pragma once
#include <atomic>

enum ScannerStateFlag : unsigned {
    bScan = 0x1,                // the sheet in work has had its SCAN
    bParameterSet = 0x20,       // windows and scan mode are sent,
    bStartParameterSet = 0x400, // and before them the unit, where the sheet is kept
    bReSamplingScan = 0x100,    // an image of the kept side is asked for, and has not ended
    bReSamplingParameterSet = 0x200,
    bPreScanDoneYes = 0x800,
    bSizeHoldsForAll = 0x8000, // TagAutoSizeOption: that of the first sheet
    FlagsOfOneScan = bScan | bParameterSet | bReSamplingScan | bReSamplingParameterSet | bPreScanDoneYes,
    AllScannerFlags = 0xFFFF
};

class ScannerState { // the host's thread asks it while the scan thread changes it
public:
    ScannerState() = default;
    ScannerState(const ScannerState& other) : m_dwFlags(other.m_dwFlags.load()) {}
    ScannerState& operator=(const ScannerState& other) { return m_dwFlags = other.m_dwFlags.load(), *this; }
    bool Is(ScannerStateFlag flag) const { return m_dwFlags & flag; }
    void Change(unsigned set, unsigned clear) {
        m_dwFlags |= set;
        m_dwFlags &= ~clear;
    }

private:
    std::atomic<unsigned> m_dwFlags = 0;
};
