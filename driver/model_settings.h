// What the scanner model offers to its settings. A comment tells what the family of models sets instead.
#pragma once
#include "sdklib/tags/measurement.h"
#include <atomic>

struct CapabilityRange {
    bool supported = false;
    int minimum = 0, maximum = 0, defaultValue = 0, disabledValue = 0;
};

// The host's thread fills it while the driver is made and started; from then on every thread reads it. Only the atomics
// and m_lApplyPageRotation change later.
struct ModelSettings {
    CapabilityRange m_BrightnessRange{true, 1, 255, 128}; // from the model's table
    // Bi-level, grey, colour; grey and colour not supported
    CapabilityRange m_BrightnessAutoRange[3]{{true, 0, 1, 0}, {true, 0, 1, 0}, {true, 0, 1, 0}};
    CapabilityRange m_AutoExposureRange, m_PanelExposureRange, m_PanelBrightnessRange;
    CapabilityRange m_FilterAscBrightnessRange; // {true, 1, 9, 5}
    CapabilityRange m_EdgeEmphasisIntensityRange{true, 1, 5, 3};
    CapabilityRange m_TextEnhancedRange{true, 0, 1, 0};
    CapabilityRange m_SmoothingGrayRange{false, 0, 1, 0};
    CapabilityRange m_SmoothingColorRange{false, 0, 1, 0}; // supported
    CapabilityRange m_MarginRange{false, -10, 10, 0};      // supported
    CapabilityRange m_BorderMarginRange;
    CapabilityRange m_ScanWaitRange{true, 0, 60, 0};
    CapabilityRange m_EndorserXOffsetRange{true, 0, 65535, 0}; // {true, 0, 300, 150}
    CapabilityRange m_EndorserYOffsetRange{true, 0, 65535, 0}; // {true, 0, 500, 0}
    CapabilityRange m_EndorserIncStartRange{true, 0, 999999999, 0};
    CapabilityRange m_EndorserIncStepRange{true, 0, 255, 1};
    CapabilityRange m_EndorserIncRestartRange{true, 0, 255, 0};
    CapabilityRange m_ScannerPanelCounterRange{false, 0, 99999, 0}; // supported
    CapabilityRange m_ScannerTotalCounterRange{true, 0, 2147483647, 0};
    RationalAreaC m_BlankSkipSliceRange{true, {0, 1000}, {200, 1000}, {2, 1000}}; // the last is the default

    // image
    int m_lTextEnhancedMode = 1, m_lTextEnhancedBrightness = 128, m_lTextEnhancedContrast = 4;
    int m_lEdgeEmphasisDefault = 1;
    std::atomic<int> m_lJpegQuality = 75;
    int m_nMarginDefault = 0;                                               // 1
    bool m_bDropOutFrontSupported = false, m_bDropOutBackSupported = false; // true
    bool m_bDropOutPerWindow = false, m_bColorEmphasisPerWindow = false;    // true; StartDriver: only on the TQ-7730X
    bool m_bColorEmphasisSupported[3]{};                                    // all true
    bool m_bGomiEraseSupported = true, m_bNotchEraseSupported = true, m_bDeskewSupported = true;
    bool m_bIncreaseThinLineSupported = false;
    bool m_bAutoDeskewSupported = false;                  // true
    int m_lAutoDeskewDefault = 0, m_lAutoDeskewValue = 0; // 1, 0
    bool m_bEmbossEnhanceSupported = false;
    int m_lEmbossEnhanceDefault = 0, m_lEmbossEnhanceValue = 0;
    bool m_bHardwareHasUserGamma = false; // true

    // page
    bool m_bAutoSizeMethodExSupported = false;                    // true
    int m_lAutoSizeMethodDefault = 1, m_lAutoSizeMethodValue = 1; // 2, 1
    bool m_bAutoSizeOptionSupported = false, m_bSpreadSizeAvailable = false;
    int m_lAutoSizeOptionDefault = 0, m_lAutoSizeOptionValue = 0;
    bool m_bNoPageDetectionAllowed = true, m_bUpdateAxisLengths = true;
    bool m_bRotatedPageSizes = false;
    int m_lApplyPageRotation = 0;
    int m_nWindowCountFrontMax = 1, m_nWindowCountBackMax = 1; // 2, 2
    bool m_bDataOrientationSupported = true;
    bool m_bScanOrientationSupported = true; // false
    int m_lScanOrientationDefault = 1, m_lDataOrientationDefault = 1, m_lKorScanOrientationDefault = 1;
    bool m_bDuplexOrientationSupported = false;
    int m_lDuplexOrientationDefault = 1, m_lDuplexOrientationValue = 1, m_lFeederAlignmentDefault = 0;

    // feeding
    bool m_bReverseScanTypeSupported = true, m_bScanMixtureSupported = false;
    int m_lScanMixtureDefault = 1, m_lScanMixtureValue = 1;
    bool m_bDetectStapleSupported = false, m_bVerifyCountSupported = false; // true
    bool m_bDetectDoubleFeedThicknessSupported = true;                      // false
    bool m_bDetectDoubleFeedLengthSupported = true, m_bDetectDoubleFeedUltrasonicSupported = true;
    bool m_bBatchPartitionPanel = true, m_bBatchPartitionAuto = true, m_bBatchPartitionPatch = false;
    int m_lMaxTimeDefault = 10; // 1500
    int m_lReadLineUnit = 1;    // 2

    // endorser and barcodes
    bool m_bImprinterAvailable = true; // StartDriver: from INQUIRY page F0
    bool m_bEndorserAddonSupported = true, m_bEndorserBackSlashSupported = true;
    bool m_bEndorserType0Available = false, m_bEndorserType1Available = true;
    bool m_bEndorserFrontAvailable = true, m_bEndorserBackAvailable = true; // true, false
    int m_lEndorserIncReason = 3, m_lEndorserResetReason = 2;               // 3, 0
    int m_lEndorserIncReason2 = 2, m_lEndorserResetReason2 = 4;             // 0, 4
    bool m_bBarcodeReaderAvailable = true;

    // panel and host
    std::atomic<int> m_lPanelUpdateEnabled = 1;
    unsigned m_dwPanelFlags = 0;                                                       // PanelFlag
    bool m_bPanelBrightness = true, m_bPanelBrightnessPerSide = false;                 // true, true
    bool m_bNoPanelChoice = false;                                                     // true
    bool m_bPanelTypeNormal = true, m_bPanelTypeSimple = false;                        // false, false
    bool m_bPanelModeNever = true, m_bPanelModeAuto = true, m_bPanelModeAlways = true; // true, false, false
    bool m_bScannerButtonSupported = true, m_bKeyLocked = false;
    bool m_bTwainBatchsepDlgSupported = false; // true
    bool m_bTwainMultistreamSupported = false;
};
