// How a page is to be worked on: the record that every filter step reads
#pragma once
#include "driver/FilterProcess/addon_info.h"
#include "KorClassLib/image_info.h"
#include "KorClassLib/rational.h"
#include <memory>

struct DETECT_BARCODE_INFO;
struct GammaData;
struct ShadingData;

// Bits of ScannerState: the processing that the page asks for
enum class FilterState : unsigned {
    Deskew = 0x1,
    AutoSize = 0x8,
    NotchErase = 0x200,
    DustErase = 0x400,
    Front = 0x800,
    Dither = 0x1000,
    Median = 0x20000,
    TextEnhanced = 0x40000,
    PageRotation = 0x400000,
    Spread = 0x800000,
    Barcode = 0x10000000,
    // Only the log shows these: the scanner, or the scan thread, has done that work.
    PreScan = 0x10,
    BlankSkip = 0x20,
    AutoContrast = 0x40,
    AutoBrightness = 0x80,
    Margin = 0x100,
    Gamma = 0x2000,
    SmoothingColor = 0x200000,
    ScannerShading = 0x1000000,
    ScannerGamma = 0x2000000,
    ScannerEdge = 0x4000000,
    PatchCode = 0x80000000
};
enum class FilterState2 : unsigned {
    ThinLine = 0x4,
    AddOn = 0x8,
    Turned = 0x10,   // by the scanner: a sheet smaller than its page does not begin at the page's top
    Measured = 0x20, // the page is the upright box around its sheet
    // For the log
    BlankSkip = 0x1,
    PreScan = 0x2
};

// No step reads these: the scanner has done that work.
struct OnlyLogged {
    int Contrast = 0, EdgeEmphasis = 0, ColorEmphasis = 0, FrontDropOut = 0, BackDropOut = 0;
    int AbsoluteXPosition = 0, AbsoluteYPosition = 0, CropMethod = 0, Page_Packing_Mode = 0;
    const GammaData* pbGammaData = nullptr; // the driver's own, as the next; null on the filter thread
    const ShadingData* pFrontBackShadingData = nullptr;
};

class FilterParameter {
public:
    // The data as the scanner delivers it
    int Width = 0, Length = 0; // pixels, lines
    int TransferWidthSync = 0; // bytes a line of one plane
    int BitsPerSample = 0, TrueSamplesPerPixel = 0;
    int UsedBitsPerSample = 0; // bits that carry data
    int Comp = 0;
    Rational XRes, YRes;                       // dots per inch
    int ScanPageWidth = 0, ScanPageLength = 0; // the sheet

    // The page that is wanted
    int XPosition = 0, YPosition = 0, TrueWidth = 0, TrueLength = 0; // cut out of the sheet
    int AreaX = 0, AreaY = 0;                                        // where the final image begins on that page
    int AddScaleWidth = 0, AddScaleLength = 0;                       // the final image, before a quarter turn
    int SamplesPerPixel = 0, TrueBitsPerSample = 0;
    int Photo = 0; // 0 white is zero, 1 black is zero, 2 RGB
    int Planar = 0;

    // What is to be done with it
    unsigned ScannerState = 0, ScannerState2 = 0;
    int NegaPosi = 0;      // 2: judged for each page,
    int NegaPosiJudge = 0; // with this outcome
    int Brightness = 0;    // -3: automatic
    int TextEnhancedMode = 0, TextEnhancedBrightness = 0;
    int Margin = 0, BorderMode = 0, BoderMaginMM = 0;
    int CropDetect = 0, TransparencyType = 0;
    std::shared_ptr<DETECT_BARCODE_INFO> lpDetectBarcodeInfo; // null: no barcodes are wanted
    std::shared_ptr<ADDONINFO> lpAddonInfo;                   // null: no text goes into the image

    // The steps heed these, but the data of this family needs none of them: they keep their values.
    Rational ImageWidthRatio{1}, ImageLengthRatio{1}; // the scale of the data against the output
    int UpperOffsetLine = 0, LowerOffsetLine = 0;     // lines above and below the page
    int ImageSensorValidWidth = 0;                    // pixels; the sheet lies in the middle of the sensor
    int AEFaintAdjustment = 0;

    int PaperWidth = 0, PaperLength = 0; // as the deskew left it in the top left corner; 0: not set straight

    int FilterIndex = 0; // the filter context that works on it
    int m_lReceivedLines = 0, m_lDeliveredLines = 0;
    OnlyLogged forLog;

    void Clear() { *this = {}; }
    void ClearLineCounters() { m_lReceivedLines = m_lDeliveredLines = 0; }

    bool Is(FilterState state) const { return ScannerState & static_cast<unsigned>(state); }
    void Set(FilterState state, bool on) {
        const auto bit = static_cast<unsigned>(state);
        ScannerState = on ? ScannerState | bit : ScannerState & ~bit;
    }
    bool Is(FilterState2 state) const { return ScannerState2 & static_cast<unsigned>(state); }
    bool IsFrontSide() const { return Is(FilterState::Front); }
    bool IsAutoBrightness() const { return Brightness == -3; }
    bool IsAutoNegaPosi() const { return NegaPosi == 2; }
    bool NeedsAutoExposure() const { return IsAutoNegaPosi() || IsAutoBrightness(); }
    bool NeedsBinaryCleanup() const;
    bool IsReversed() const { return TransparencyType == 1; } // a 1-bit page with black and white exchanged
    bool IsScaled() const { return ImageWidthRatio != 1 || ImageLengthRatio != 1; }
    bool HasAddonText() const { return lpAddonInfo && lpAddonInfo->stAddString[0]; }
    bool IsJpeg() const { return Comp == 6; }
    bool NeedsPageProcessing() const; // the whole page must be there before its first step

    int GetBrightness() const { return Brightness > 0 ? Brightness : 128; }
    int GetTotalOffsetLines() const { return UpperOffsetLine + LowerOffsetLine; }
    int GetFinalWidth() const { return Is(FilterState::PageRotation) ? AddScaleLength : AddScaleWidth; }
    int GetFinalLength() const { return Is(FilterState::PageRotation) ? AddScaleWidth : AddScaleLength; }

    // Lines of the page as its blocks come in and go out
    int GetInputSync() const { return TransferWidthSync; }
    int GetInputLineSync() const { return TransferWidthSync * TrueSamplesPerPixel; } // of all planes
    int GetInputLines(int bytes) const; // tells the user when they are not whole lines
    int AlignToInputSync(int bytes) const { return GetInputSync() > 0 ? bytes / GetInputSync() * GetInputSync() : 0; }
    int ClipToRemainingLines(int lines) const;
    void KeepLinesBelowTopOffset(CImageInfo& block) const;
};
