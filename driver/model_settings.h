// What the family of models offers to its settings
#pragma once
#include "platform/makers/korpanel_values.h"
#include "sdklib/tags/measurement.h"
#include <atomic>

struct CapabilityRange {
    bool supported = false;
    int minimum = 0, maximum = 0, defaultValue = 0, disabledValue = 0;
};

struct ModelSettings {
    // Bi-level, grey, colour; grey and colour not supported
    static constexpr CapabilityRange m_BrightnessAutoRange[3]{{true, 0, 1, 0}, {false, 0, 1, 0}, {false, 0, 1, 0}};
    static constexpr CapabilityRange m_AutoExposureRange{}, m_PanelExposureRange{}, m_PanelBrightnessRange{};
    static constexpr CapabilityRange m_FilterAscBrightnessRange{true, 1, 9, 5};
    static constexpr CapabilityRange m_EdgeEmphasisIntensityRange{true, 1, 5, 3};
    static constexpr CapabilityRange m_TextEnhancedRange{true, 0, 1, 0};
    static constexpr CapabilityRange m_SmoothingGrayRange{false, 0, 1, 0};
    static constexpr CapabilityRange m_SmoothingColorRange{true, 0, 1, 0};
    static constexpr CapabilityRange m_MarginRange{true, -10, 10, 0};
    static constexpr CapabilityRange m_BorderMarginRange{};
    static constexpr CapabilityRange m_ScanWaitRange{true, 0, 60, 0};
    static constexpr CapabilityRange m_EndorserXOffsetRange{true, 0, 300, 150};
    static constexpr CapabilityRange m_EndorserYOffsetRange{true, 0, 500, 0};
    static constexpr CapabilityRange m_EndorserIncStartRange{true, 0, 999999999, 0};
    static constexpr CapabilityRange m_EndorserIncStepRange{true, 0, 255, 1};
    static constexpr CapabilityRange m_EndorserIncRestartRange{true, 0, 255, 0};
    static constexpr CapabilityRange m_ScannerPanelCounterRange{true, 0, 99999, 0};
    static constexpr CapabilityRange m_ScannerTotalCounterRange{true, 0, 2147483647, 0};
    static constexpr RationalAreaC m_BlankSkipSliceRange{true, {0, 1000}, {200, 1000}, {2, 1000}}; // last: the default

    // image
    static constexpr int m_lTextEnhancedMode = 1, m_lTextEnhancedBrightness = 128, m_lTextEnhancedContrast = 4;
    static constexpr int m_lEdgeEmphasisDefault = 1, m_nMarginDefault = 1;
    static constexpr bool m_bDropOutFrontSupported = true, m_bDropOutBackSupported = true;
    static constexpr bool m_bColorEmphasisSupported[3]{true, true, true};
    static constexpr bool m_bGomiEraseSupported = true, m_bNotchEraseSupported = true, m_bDeskewSupported = true;
    static constexpr bool m_bIncreaseThinLineSupported = false;
    static constexpr bool m_bAutoDeskewSupported = true;
    static constexpr int m_lAutoDeskewDefault = 1, m_lAutoDeskewValue = 0;
    static constexpr bool m_bEmbossEnhanceSupported = false;
    static constexpr int m_lEmbossEnhanceDefault = 0, m_lEmbossEnhanceValue = 0;
    static constexpr bool m_bHardwareHasUserGamma = true;

    // page
    static constexpr bool m_bAutoSizeMethodExSupported = true;
    static constexpr int m_lAutoSizeMethodDefault = 2, m_lAutoSizeMethodValue = 1;
    static constexpr bool m_bAutoSizeOptionSupported = false;
    static constexpr int m_lAutoSizeOptionDefault = 0, m_lAutoSizeOptionValue = 0;
    static constexpr bool m_bNoPageDetectionAllowed = true, m_bUpdateAxisLengths = true, m_bRotatedPageSizes = false;
    static constexpr int m_nWindowCountFrontMax = 2, m_nWindowCountBackMax = 2;
    bool IsMultiWindowMode() const { return m_nWindowCountFrontMax > 1 || m_nWindowCountBackMax > 1; }
    static constexpr bool m_bDataOrientationSupported = true, m_bScanOrientationSupported = false;
    static constexpr int m_lScanOrientationDefault = 1, m_lDataOrientationDefault = 1, m_lKorScanOrientationDefault = 1;
    static constexpr bool m_bDuplexOrientationSupported = false;
    static constexpr int m_lDuplexOrientationDefault = 1, m_lDuplexOrientationValue = 1, m_lFeederAlignmentDefault = 0;

    // feeding
    static constexpr bool m_bReverseScanTypeSupported = true, m_bScanMixtureSupported = false;
    static constexpr int m_lScanMixtureDefault = 1, m_lScanMixtureValue = 1;
    static constexpr bool m_bDetectStapleSupported = true, m_bVerifyCountSupported = true;
    static constexpr bool m_bDetectDoubleFeedThicknessSupported = false;
    static constexpr bool m_bDetectDoubleFeedLengthSupported = true, m_bDetectDoubleFeedUltrasonicSupported = true;
    static constexpr bool m_bBatchPartitionPanel = true, m_bBatchPartitionAuto = true, m_bBatchPartitionPatch = false;
    static constexpr int m_lMaxTimeDefault = 1500, m_lReadLineUnit = 2;

    // endorser
    static constexpr bool m_bEndorserAddonSupported = true, m_bEndorserBackSlashSupported = true;
    static constexpr bool m_bEndorserType0Available = false, m_bEndorserType1Available = true;
    static constexpr bool m_bEndorserFrontAvailable = true, m_bEndorserBackAvailable = false;
    static constexpr int m_lEndorserIncReason = 3, m_lEndorserResetReason = 0;
    static constexpr int m_lEndorserIncReason2 = 0, m_lEndorserResetReason2 = 4;

    // panel and host
    static constexpr bool m_bPanelBrightnessPerSide = true, m_bNoPanelChoice = true;
    static constexpr bool m_bPanelTypeNormal = false, m_bPanelTypeSimple = false;
    static constexpr bool m_bPanelModeNever = true, m_bPanelModeAuto = false, m_bPanelModeAlways = false;
    static constexpr bool m_bScannerButtonSupported = true;
    static constexpr bool m_bTwainBatchsepDlgSupported = true, m_bTwainMultistreamSupported = false;

    // ---- Of the single model and its scanner. The host's thread sets these while the driver is made and started; from
    // then on every thread reads them. Only the atomics change later.
    CapabilityRange m_BrightnessRange; // from the model's table
    std::atomic<int> m_lJpegQuality = 75;
    bool m_bDropOutPerWindow = true, m_bColorEmphasisPerWindow = true; // only on the TQ-7730X
    bool m_bSpreadSizeAvailable = false;
    bool m_bImprinterAvailable = true; // from INQUIRY page F0
    bool m_bBarcodeReaderAvailable = true;
    std::atomic<int> m_lPanelUpdateEnabled = 1;
    unsigned m_dwPanelFlags = PanelFlag::NoChanges | PanelFlag::NoSettings | PanelFlag::KeysOnScanner;
    bool m_bPanelBrightness = true, m_bKeyLocked = false;
};
