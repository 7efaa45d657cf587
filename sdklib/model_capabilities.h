// What the model can do, filled from its parameter table when the driver starts
#pragma once
#include "sdklib/tags/choice.h"
#include <atomic>
#include <mutex>

// The bits of m_dwFeatures
namespace ModelFeature {
enum : unsigned long {
    Flatbed = 0x1, Transparency = 0x2, Feeder = 0x4, EachPlace = 0x8, Centred = 0x10, AutoSource = 0x20,
    AutoFeederFirst = 0x40, BothSides = 0x80, BackFirst = 0x100, BackOnly = 0x200, StopStep = 0x400,
    NotSeparate = 0x2000, PanelFeeding = 0x4000, AutoFeeding = 0x8000,
    ManualTimeout = 0x11000 // only with both bits
};
}

struct ModelCapabilities {
    unsigned long m_dwImageTypeMask = 0, m_dwFeatures = 0, m_dwColorReduction = 0;
    std::vector<long> m_aSamplesPerPixel, m_aGrayBits, m_aColorBits, m_aStdGrayBits, m_aStdColorBits, m_aPixelTypes, m_aStdPixelTypes, m_aPlanarConfig, m_aFeeder;
    std::vector<long> m_aCompression[3]; // by kind of image
    long m_nExtraPixelTypes = 0, m_aPhotometric[3]{};
    bool m_bColor1Bit = false, m_bColor2Bit = false, m_bColor8Bit = false, m_bColorLowBits = false, m_bGray4Forced = false, m_bSoftThreshold = false;
    bool m_bGrayJpeg = false, m_bJpeg = false, m_bG4 = false, m_bG3OneDim = false, m_bG3TwoDim = false, m_bGrayJbig = false, m_bBilevelJbig = false;
    bool m_bChunkyDefault = false, m_bAnyOrientation = false, m_bAltRotation = false;
    std::vector<SDKChoiceAsciiEntryC> m_pHalftones, m_pPaperSizes; // the counts are size()
    SDKChoiceAsciiEntryC m_PaperSizeDefault;
    long m_lMinWidthPixels = 0, m_lMinLengthPixels = 0, m_lDefaultWidthPixels = 0, m_lDefaultLengthPixels = 0;
    Rational m_MinWidth, m_MinLength;
    long m_aAlign[2]{}, m_aStep[2]{}, m_lByteSync = 0, m_lRotationMode = 0, m_lNoMirror = 0;
    bool m_bAutoBrightness[3]{}, m_bAutoContrast[3]{};
    long m_lBrightnessAutoMax = 0, m_lBrightnessMax = 0, m_lBrightnessDefault = 0, m_lContrastAutoMax = 0, m_lContrastMax = 0;
    int m_aResType[6]{}; // 0 range, 1 list, 2 as horizontal
    long m_aResCount[6]{};
    std::vector<Rational> m_aResValues[6];
    Rational m_aPreviewRes[3];
    long m_aPreviewMode[3]{};
    long m_lScanAheadWindows = 0, m_lMaxPagesLimit = 0, m_lTimeoutMin = 0, m_lTimeoutMax = 0, m_lTimeoutDefault = 0, m_lFeederCapabilities = 0;
    unsigned long m_dwQueueByteLimit = 0;
};

class SharedRational { // used by several threads
public:
    operator Rational() const {
        const std::lock_guard lock(m_Lock);
        return m_Value;
    }
    SharedRational& operator=(const Rational& value) {
        const std::lock_guard lock(m_Lock);
        m_Value = value;
        return *this;
    }
private:
    mutable std::mutex m_Lock;
    Rational m_Value;
};

// The model's largest image. It follows the host's page size, also while a scan reads it.
struct LargestImage {
    std::atomic<long> m_lMaxWidthPixels = 0, m_lMaxLengthPixels = 0;
    SharedRational m_MaxWidth, m_MaxLength; // inches
};
