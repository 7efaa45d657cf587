// How far the scanner has come with the sheet in work
#pragma once
#include <atomic>

enum ScannerStateFlag : unsigned {
    bScan = 0x1,          // a SCAN is in progress
    bParameterSet = 0x20, // windows and scan mode are sent
    bReSamplingScan = 0x100,
    bReSamplingParameterSet = 0x200,
    bStartParameterSet = 0x400,
    bPreScanDoneYes = 0x800,
    bMultiScanProcDoneYes = 0x1000,
    bStartSCSIReadDataSendDoneYes = 0x4000, // the size in the page's JPEG header is right
    bPageProcessingTagsPut = 0x8000,
    FlagsOfOneScan = bScan | bParameterSet | bReSamplingScan | bReSamplingParameterSet | bPreScanDoneYes,
    AllScannerFlags = 0xFFFF
};

class ScannerState { // the host's thread asks it while the scan thread changes it
public:
    ScannerState() = default;
    ScannerState(const ScannerState& other) : m_dwFlags(other.GetFlags()) {}
    ScannerState& operator=(const ScannerState& other) { return m_dwFlags = other.GetFlags(), *this; }
    bool Is(ScannerStateFlag flag) const { return m_dwFlags & flag; }
    void Change(unsigned set, unsigned clear) {
        m_dwFlags |= set;
        m_dwFlags &= ~clear;
    }
    unsigned GetFlags() const { return m_dwFlags; }

private:
    std::atomic<unsigned> m_dwFlags = 0;
};
