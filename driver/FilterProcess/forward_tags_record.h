// The description of a page that travels before its data to the filter thread
#pragma once
#include "KorClassLib/rational.h"
#include <memory>
#include <span>

struct DETECT_BARCODE_INFO;

struct ForwardTags {
    int lImageWidth = 0, lImageLength = 0, lBitsPerSample = 0, lSamplesPerPixel = 0;
    std::shared_ptr<DETECT_BARCODE_INFO> lDetectBarcodeInfo;
    int lImaneNegaPosiPolarity = 0;
    unsigned lScannerState = 0, lScannerState2 = 0;
    int lBrightness = 0, lContrast = 0, lTrueImageWidth = 0, lTrueImageLength = 0, lTrueBitsPerSample = 0;
    int lTrueSamplesPerPixel = 0, lMargin = 0, lFilterEdgeEmphasisIntensity = 0, lFilterCropDetect = 0;
    int lFilterCropMethod = 0, lPhotometricInterpretation = 0, lPlanarConfiguration = 0, lTransferWidthSync = 0;
    int lScanPageWidth = 0, lScanPageLength = 0, lXPosition = 0, lAbsoluteXPosition = 0, lYPosition = 0;
    int lAbsoluteYPosition = 0, lDpiImageSensorValidWidth = 0, lUpperOffset = 0, lLowerOffset = 0;
    int lFrontDropOut = 0, lBackDropOut = 0, lColorEnhance = 0;
    int lAEFaintAdjustment = 0, lCondenserLensPosition = 0, lBorderMode = 0, lTransparencyType = 0;
    int lUsedBitsPerSample = 0, lAddScaleWidth = 0, lAddScaleLength = 0, lAreaX = 0, lAreaY = 0;
    Rational ratImageWidthPercentage{1}, ratImageLengthPercentage{1};
    int lBorderMaginMM = 0, lTextEnhancedMode = 0, lTextEnhancedBrightness = 0, lPagePackingMode = 0;
    int lCompression = 0;
};

class FilterParameter;
struct ForwardedField {
    const char* name;
    int ForwardTags::*from;
    int FilterParameter::*to;
};
std::span<const ForwardedField> GetForwardedFields();                      // the whole numbers that both have
void TakeForwardTags(const ForwardTags& tags, FilterParameter& parameter); // all that both have
