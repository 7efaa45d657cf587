// The optional software thresholder of the host system, THR.DLL; no model here asks for it
#pragma once
#include <string>
#include <vector>

// ThrOpen fills it. The three functions work on the page that is open in it.
struct OpenThresholder {
    unsigned m_aHead[3]{0, 1, 31};
    int (*ThrSetGeneric)(OpenThresholder*, const void* settings) = nullptr;
    int (*ThrWrite)(OpenThresholder*, void* page) = nullptr;
    int (*ThrRead)(OpenThresholder*, void* page) = nullptr;
    unsigned m_aOwn[58]{}; // the library's
};

struct ThresholderProperty {
    unsigned m_aHead[3]{0, 1, 31};
    unsigned m_dwKind = 0;
    unsigned m_aOwn[60]{};
};

constexpr int HighestSpeed = 5; // a mode
constexpr unsigned ThresholderFlags(int mode) { return mode == HighestSpeed ? 0x2000000 : 0x3000000; }

// 0 is success for every function.
struct SDKThresholderC {
    void* m_hModule = nullptr;
    OpenThresholder m_Open;
    int m_lMode = 0; // of the open thresholder
    std::string m_szVersion = "Thresholder Not Used";
    std::vector<int> m_aModes;
    int (*ThrVerLen)(int* length) = nullptr;
    int (*ThrVerCopy)(char* text) = nullptr;
    int (*ThrEnum)(int* properties) = nullptr;
    int (*ThrPropNum)(int index, ThresholderProperty*) = nullptr;
    int (*ThrPropHndl)(OpenThresholder*, ThresholderProperty*) = nullptr;
    int (*ThrOpen)(OpenThresholder*, unsigned flags) = nullptr;
    int (*ThrClose)(OpenThresholder*) = nullptr;
    int (*ThrInit)() = nullptr;
    int (*ThrDeInit)() = nullptr;
};

void LoadThresholder(SDKThresholderC& thresholder); // without the library it stays as it is
void ReleaseThresholder(SDKThresholderC& thresholder);
