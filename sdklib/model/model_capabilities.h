// What the model can do, filled from its parameter table when the driver starts
#pragma once
#include "sdklib/tags/choice.h"
#include <atomic>
#include <mutex>

// The bits of m_dwFeatures
namespace ModelFeature {
enum : unsigned {
    Flatbed = 0x1,
    Transparency = 0x2,
    Feeder = 0x4,
    EachPlace = 0x8,
    Centred = 0x10,
    AutoSource = 0x20,
    AutoFeederFirst = 0x40,
    BothSides = 0x80,
    BackFirst = 0x100,
    BackOnly = 0x200,
    StopStep = 0x400,
    NotSeparate = 0x2000,
    PanelFeeding = 0x4000,
    AutoFeeding = 0x8000,
    ManualTimeout = 0x11000 // only with both bits
};
}

namespace ImageKind {
enum : int { BiLevel, Grey, Colour };
}

// Where a member has three entries, they are by ImageKind. Lengths are in inches, or in the
// scanner's pixels where the name says so. The host's thread fills it; from then on every thread reads it.
struct ModelCapabilities {
    // Forms of an image
    unsigned m_dwImageTypeMask = 0; // a bit for each depth of grey, in the upper half for each of colour
    std::vector<int> m_aSamplesPerPixel, m_aGrayBits, m_aColorBits;
    std::vector<int> m_aPixelTypes;
    int m_nExtraPixelTypes = 0; // of these, at their end: colours reduced to a palette
    std::vector<int> m_aStdGrayBits, m_aStdColorBits, m_aStdPixelTypes; // for hosts that know the usual forms only
    unsigned m_dwColorReduction = 0;
    bool m_bColor1Bit = false, m_bColor2Bit = false, m_bColorLowBits = false;
    bool m_bGray4Forced = false, m_bSoftThreshold = false;
    int m_aPhotometric[3]{};
    std::vector<int> m_aPlanarConfig;
    bool m_bChunkyDefault = false;
    std::vector<SDKChoiceAsciiEntryC> m_pHalftones;

    // Compression: values for each kind, and what any of them offers
    std::vector<int> m_aCompression[3];
    bool m_bG3OneDim = false, m_bG3TwoDim = false;
    bool m_bGrayJpeg = false, m_bGrayJbig = false, m_bBilevelJbig = false;

    // Page and scan area
    std::vector<SDKChoiceAsciiEntryC> m_pPaperSizes; // with packed width and length
    SDKChoiceAsciiEntryC m_PaperSizeDefault;
    int m_lMinWidthPixels = 0, m_lMinLengthPixels = 0, m_lDefaultWidthPixels = 0, m_lDefaultLengthPixels = 0;
    Rational m_MinWidth, m_MinLength; // inches, where the model names no pixels
    int m_aAlign[2]{}, m_aStep[2]{};  // of positions and sizes, across and along the paper; negative: in bytes
    int m_lByteSync = 0;              // lines end on a multiple of so many bytes
    bool m_bAnyOrientation = false, m_bAltRotation = false;
    int m_lRotationMode = 0, m_lNoMirror = 0;

    // Brightness and contrast
    bool m_bAutoBrightness[3]{}, m_bAutoContrast[3]{};
    int m_lBrightnessMax = 0, m_lBrightnessDefault = 0, m_lContrastMax = 0;

    // Resolutions: horizontal for each kind, then vertical
    int m_aResType[6]{};                   // 0 range, 1 list, 2 as horizontal
    std::vector<Rational> m_aResValues[6]; // the default, then the list, or smallest, largest and step
    Rational m_aPreviewRes[3];
    int m_aPreviewMode[3]{};

    // Feeding
    unsigned m_dwFeatures = 0;     // ModelFeature
    std::vector<int> m_aFeeder;    // values of the tag ScanType
    int m_lFeederCapabilities = 0; // value of the tag Feeder
    int m_lMaxPagesLimit = 0, m_lTimeoutDefault = 0;
    int m_lScanAheadWindows = 0;
    unsigned m_dwQueueByteLimit = 0;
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
    std::atomic<int> m_lMaxWidthPixels = 0, m_lMaxLengthPixels = 0;
    SharedRational m_MaxWidth, m_MaxLength; // inches
};
