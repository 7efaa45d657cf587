// How a page is to be worked on: the record that every filter step reads
#pragma once
#include "KorClassLib/image_info.h"
#include "KorClassLib/rational.h"
#include "driver/addon_info.h"

struct DETECT_BARCODE_INFO;
struct GammaData;
struct ShadingData;

// Bits of ScannerState: the processing that the page asks for
enum class FilterState : unsigned long {
    Deskew = 0x1, AutoSize = 0x8, PreScan = 0x10, BlankSkip = 0x20, AutoContrast = 0x40, AutoBrightness = 0x80,
    Margin = 0x100, NotchErase = 0x200, DustErase = 0x400, Front = 0x800, Dither = 0x1000, Gamma = 0x2000,
    Median = 0x20000, TextEnhanced = 0x40000, SmoothingColor = 0x200000, PageRotation = 0x400000, Spread = 0x800000,
    ScannerShading = 0x1000000, ScannerGamma = 0x2000000, ScannerEdge = 0x4000000, Barcode = 0x10000000,
    PatchCode = 0x80000000
};
enum class FilterState2 : unsigned long { BlankSkip = 0x1, PreScan = 0x2, ThinLine = 0x4, AddOn = 0x8 };

struct THREADIMAGEDATAPARAMETER {
    long ScanPageWidth = 0;                  // width of the scanned page in pixels; FLTRowWindow centres the page win
    long ScanPageLength = 0;                 // length of the scanned page in lines
    long BitsPerSample = 0;                  // bits per sample of the data the scanner delivers
    long SamplesPerPixel = 0;                // samples per pixel requested
    long Photo = 0;                          // photometric interpretation of the output: 0 white is zero (bilevel), 1
    long Planar = 0;                         // planar configuration
    long Comp = 0;                           // compression of the delivered data; 6 is JPEG
    long bProcess = 0;                       // processing flag
    long TransferWidthSync = 0;              // bytes of one line of one plane as delivered
    long Width = 0;                          // width of the delivered data in pixels
    long Length = 0;                         // lines of the page as delivered; the block pipeline's last block is the
    Rational XRes;                           // horizontal resolution of the delivered data (dots per inch)
    Rational YRes;                           // vertical resolution
    long Fillorder = 0;                      // fill order
    long TrueWidth = 0;                      // width in pixels of the page window cut out of the delivered data
    long TrueLength = 0;                     // greatest length in lines of that window
    long TrueBitsPerSample = 0;              // bits per sample of the output
    long TrueSamplesPerPixel = 0;            // samples per pixel of the delivered data (planes per line)
    long NegaPosi = 0;                       // negative/positive setting; 2 means judge it per page
    long NegaPosiJudge = 0;                  // the judged (or copied) negative/positive state, written by FLTAutoExpo
    long Brightness = 0;
    long Contrast = 0;
    unsigned long ScannerState = 0;          // bit set of requested processing
    unsigned long ScannerState2 = 0;         // second bit set
    long PresentTransferLine = 0;            // transfer line count
    long XPosition = 0;                      // pixel column of the page window in the delivered data; FLTPreDetectPag
    long YPosition = 0;                      // lines above the page window; likewise
    long Margin = 0;
    long UpperOffsetLine = 0;                // lines at the top of the delivered data that are not part of the page
    long LowerOffsetLine = 0;                // lines at the bottom of the delivered data excluded from page-size dete
    long EdgeEmphasis = 0;
    long FrontDropOut = 0;                   // drop-out colour setting of the front side
    long BackDropOut = 0;                    // drop-out colour setting of the back side
    long ColorEmphasis = 0;                  // colour emphasis setting
    const GammaData* pbGammaData = nullptr;  // pointer to the side's gamma record
    const ShadingData* pFrontBackShadingData = nullptr; // pointer to the shading data record
    long CondenserLensPosition = 0;
    long UsedBitsPerSample = 0;              // bits per sample that carry data (histogram width for auto exposure)
    long AEFaintAdjustment = 0;              // faint-image adjustment of auto exposure
    long BorderMode = 0;
    long ImageSensorValidWidth = 0;          // width in pixels of the sensor's valid area
    long AbsoluteXPosition = 0;              // absolute x position
    long AbsoluteYPosition = 0;              // absolute y position
    long CropDetect = 0;                     // crop detection setting (not 0: on)
    long CropMethod = 0;
    long TransparencyType = 0;
    long AddScaleWidth = 0;                  // width in pixels of the final image (FLTFinish)
    long AddScaleLength = 0;                 // length in lines of the final image; the final width when the page is t
    long BoderMaginMM = 0;                   // border margin in millimetres
    DETECT_BARCODE_INFO* lpDetectBarcodeInfo = nullptr; // pointer to the barcode request record (DETECT_BARCODE_INFO)
    void* lpOcrArea = nullptr;               // pointer to the OCR area
    Rational ImageWidthRatio;                // horizontal scale of the delivered data against the output
    Rational ImageLengthRatio;               // vertical scale
    long TextEnhancedMode = 0;               // text enhancement mode
    long TextEnhancedBrightness = 0;         // text enhancement brightness
    long Page_Packing_Mode = 0;              // page packing mode
    ADDONINFO* lpAddonInfo = nullptr;        // pointer to the page's add-on record
    long FilterIndex = 0;                    // filter context of this page (0 or 1), set by BeginFilterProcess
};

class FilterParameter : public THREADIMAGEDATAPARAMETER {
public:
    void Clear() { *this = {}; }
    void ClearLineCounters() { m_lReceivedLines = m_lDeliveredLines = 0; }

    bool Is(FilterState state) const { return ScannerState & static_cast<unsigned long>(state); }
    bool Is(FilterState2 state) const { return ScannerState2 & static_cast<unsigned long>(state); }
    bool IsFrontSide() const { return Is(FilterState::Front); }
    bool IsAutoBrightness() const { return Brightness == -3; }
    bool IsAutoNegaPosi() const { return NegaPosi == 2; }
    bool NeedsAutoExposure() const { return IsAutoNegaPosi() || IsAutoBrightness(); }
    bool NeedsBinaryCleanup() const;
    bool IsScaled() const;
    bool HasAddonText() const;
    bool IsJpeg() const { return Comp == 6; }
    bool NeedsJpegDecode() const;
    bool NeedsPageProcessing() const; // the whole page must be there before its first step

    long GetBrightness() const { return Brightness > 0 ? Brightness : 128; }
    long GetDropOut() const { return IsFrontSide() ? FrontDropOut : BackDropOut; }
    long GetTotalOffsetLines() const { return UpperOffsetLine + LowerOffsetLine; }

    // Lines of the page as its blocks come in and go out
    long GetInputSync() const { return TransferWidthSync; }
    long GetInputLineSync() const { return TransferWidthSync * TrueSamplesPerPixel; } // of all planes
    long GetInputLines(long bytes) const;
    long AlignToInputSync(long bytes) const;
    long ClipToRemainingLines(long lines) const;
    long GetLinesBelowTopOffset() const { return m_lReceivedLines - UpperOffsetLine; }
    void KeepLinesBelowTopOffset(CImageInfo& block) const;

    long m_lReceivedLines = 0, m_lDeliveredLines = 0;
};
