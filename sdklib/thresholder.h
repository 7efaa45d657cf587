// The optional software thresholder of the host system, THR.DLL; no model here asks for it
#pragma once
#include <string>
#include <vector>

// ThrOpen fills it. The three functions work on the page that is open in it.
struct OpenThresholder {
    unsigned long m_aHead[3]{0, 1, 31};
    long (*ThrSetGeneric)(OpenThresholder*, const void* settings) = nullptr;
    long (*ThrWrite)(OpenThresholder*, void* page) = nullptr;
    long (*ThrRead)(OpenThresholder*, void* page) = nullptr;
    unsigned long m_aOwn[58]{}; // the library's
};

struct ThresholderProperty {
    unsigned long m_aHead[3]{0, 1, 31};
    unsigned long m_dwKind = 0;
    unsigned long m_aOwn[60]{};
};

constexpr long HighestSpeed = 5; // a mode
constexpr unsigned long ThresholderFlags(long mode) { return mode == HighestSpeed ? 0x2000000 : 0x3000000; }

// 0 is success for every function.
struct SDKThresholderC {
    void* m_hModule = nullptr;
    OpenThresholder m_Open;
    long m_lMode = 0; // of the open thresholder
    std::string m_szVersion = "Thresholder Not Used";
    std::vector<long> m_aModes;
    long (*ThrVerLen)(long* length) = nullptr;
    long (*ThrVerCopy)(char* text) = nullptr;
    long (*ThrEnum)(long* properties) = nullptr;
    long (*ThrPropNum)(long index, ThresholderProperty*) = nullptr;
    long (*ThrPropHndl)(OpenThresholder*, ThresholderProperty*) = nullptr;
    long (*ThrOpen)(OpenThresholder*, unsigned long flags) = nullptr;
    long (*ThrClose)(OpenThresholder*) = nullptr;
    long (*ThrInit)() = nullptr;
    long (*ThrDeInit)() = nullptr;
};

void LoadThresholder(SDKThresholderC& thresholder); // without the library it stays as it is
void ReleaseThresholder(SDKThresholderC& thresholder);
