// The description of a page that travels before its data to the filter thread
#pragma once
#include "KorClassLib/rational.h"
#include "driver/barcode_info.h"
#include <memory>
#include <span>

struct ForwardTags {
    long lImageWidth = 0, lImageLength = 0, lBitsPerSample = 0, lSamplesPerPixel = 0;
    std::shared_ptr<DETECT_BARCODE_INFO> lDetectBarcodeInfo;
    long lImaneNegaPosiPolarity = 0;
    unsigned long lScannerState = 0, lScannerState2 = 0;
    long lBrightness = 0, lContrast = 0, lTrueImageWidth = 0, lTrueImageLength = 0, lTrueBitsPerSample = 0;
    long lTrueSamplesPerPixel = 0, lMargin = 0, lFilterEdgeEmphasisIntensity = 0, lFilterCropDetect = 0;
    long lFilterCropMethod = 0, lPhotometricInterpretation = 0, lPlanarConfiguration = 0, lTransferWidthSync = 0;
    long lScanPageWidth = 0, lScanPageLength = 0, lXPosition = 0, lAbsoluteXPosition = 0, lYPosition = 0;
    long lAbsoluteYPosition = 0, lDpiImageSensorValidWidth = 0, lUpperOffset = 0, lLowerOffset = 0;
    long lFrontDropOut = 0, lBackDropOut = 0, lColorEnhance = 0;
    long lAEFaintAdjustment = 0, lCondenserLensPosition = 0, lBorderMode = 0, lTransparencyType = 0;
    long lUsedBitsPerSample = 0, lAddScaleWidth = 0, lAddScaleLength = 0;
    Rational ratImageWidthPercentage{1}, ratImageLengthPercentage{1};
    long lBorderMaginMM = 0, lTextEnhancedMode = 0, lTextEnhancedBrightness = 0, lPagePackingMode = 0;
    long lCompression = 0;
};

class FilterParameter;
struct ForwardedField { const char* name; long ForwardTags::* from; long FilterParameter::* to; };
std::span<const ForwardedField> GetForwardedFields(); // the whole numbers that both have
void TakeForwardTags(const ForwardTags& tags, FilterParameter& parameter); // all that both have
