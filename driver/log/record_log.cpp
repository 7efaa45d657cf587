#include "driver/log/record_log.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

namespace {
std::string FieldText(int number) { return std::to_string(number); }
std::string FieldText(unsigned bits) { return FormatText("0x%08x", bits); }
std::string FieldText(const Rational& ratio) { return FormatText("%d/%d", ratio.num, ratio.den); }
std::string FieldText(const void* record) { return FormatText("0x%08zx", reinterpret_cast<uintptr_t>(record)); }
template <class Record> std::string FieldText(const std::shared_ptr<Record>& record) { return FieldText(record.get()); }

std::string NumberText(int number) { return FormatText("%d (0x%08x)", number, static_cast<unsigned>(number)); }
template <class Record> std::string NumberText(const std::shared_ptr<Record>& record) {
    return NumberText(static_cast<int>(reinterpret_cast<intptr_t>(record.get())));
}

using P = FilterParameter;
using L = OnlyLogged;
struct PageField {
    const char* name;
    std::string (*text)(const P&);
};
template <class Value> const Value& Read(const P& page, Value P::*field) { return page.*field; }
template <class Value> const Value& Read(const P& page, Value OnlyLogged::*field) { return page.forLog.*field; }
template <auto field> std::string Text(const P& page) { return FieldText(Read(page, field)); }
template <auto field> std::string Number(const P& page) { return NumberText(Read(page, field)); }
// For what is the same on every page, and so has no field
template <auto value> std::string Always(const P&) { return FieldText(value); }
std::string NoNumber(const P&) { return NumberText(0); }

// No page carries an OCR text, and the scanner applies shading and gamma itself.
constexpr PageField Description[] = {
    {"lImageWidth", Number<&P::Width>},
    {"lImageLength", Number<&P::Length>},
    {"lBitsPerSample", Number<&P::BitsPerSample>},
    {"lSamplesPerPixel", Number<&P::SamplesPerPixel>},
    {"lDetectBarcodeInfo", Number<&P::lpDetectBarcodeInfo>},
    {"lOcrStrPointer", NoNumber},
    {"lImaneNegaPosiPolarity", Number<&P::NegaPosi>},
    {"lScannerState", Number<&P::ScannerState>},
    {"lScannerState2", Number<&P::ScannerState2>},
    {"lBrightness", Number<&P::Brightness>},
    {"lContrast", Number<&L::Contrast>},
    {"lTrueImageWidth", Number<&P::TrueWidth>},
    {"lTrueImageLength", Number<&P::TrueLength>},
    {"lTrueBitsPerSample", Number<&P::TrueBitsPerSample>},
    {"lTrueSamplesPerPixel", Number<&P::TrueSamplesPerPixel>},
    {"lMargin", Number<&P::Margin>},
    {"lFilterEdgeEmphasisIntensity", Number<&L::EdgeEmphasis>},
    {"lFilterCropDetect", Number<&P::CropDetect>},
    {"lFilterCropMethod", Number<&L::CropMethod>},
    {"lPhotometricInterpretation", Number<&P::Photo>},
    {"lPlanarConfiguration", Number<&P::Planar>},
    {"lTransferWidthSync", Number<&P::TransferWidthSync>},
    {"lScanPageWidth", Number<&P::ScanPageWidth>},
    {"lScanPageLength", Number<&P::ScanPageLength>},
    {"lXPosition", Number<&P::XPosition>},
    {"lAbsoluteXPosition", Number<&L::AbsoluteXPosition>},
    {"lYPosition", Number<&P::YPosition>},
    {"lAbsoluteYPosition", Number<&L::AbsoluteYPosition>},
    {"lDpiImageSensorValidWidth", Number<&P::ImageSensorValidWidth>},
    {"lUpperOffset", Number<&P::UpperOffsetLine>},
    {"lLowerOffset", Number<&P::LowerOffsetLine>},
    {"lFrontDropOut", Number<&L::FrontDropOut>},
    {"lBackDropOut", Number<&L::BackDropOut>},
    {"lColorEnhance", Number<&L::ColorEmphasis>},
    {"lFrontBackShadingPointer", NoNumber},
    {"lGammaDataPointer", NoNumber},
    {"lAEFaintAdjustment", Number<&P::AEFaintAdjustment>},
    {"lCondenserLensPosition", NoNumber},
    {"lBorderMode", Number<&P::BorderMode>},
    {"lTransparencyType", Number<&P::TransparencyType>},
    {"lUsedBitsPerSample", Number<&P::UsedBitsPerSample>},
    {"lAddScaleWidth", Number<&P::AddScaleWidth>},
    {"lAddScaleLength", Number<&P::AddScaleLength>},
    {"ratImageWidthPercentage", Text<&P::ImageWidthRatio>},
    {"ratImageLengthPercentage", Text<&P::ImageLengthRatio>},
    {"lAreaX", Number<&P::AreaX>},
    {"lAreaY", Number<&P::AreaY>},
    {"lBorderMaginMM", Number<&P::BoderMaginMM>},
    {"lTextEnhancedMode", Number<&P::TextEnhancedMode>},
    {"lTextEnhancedBrightness", Number<&P::TextEnhancedBrightness>},
    {"lPagePackingMode", Number<&L::Page_Packing_Mode>},
    {"lCompression", Number<&P::Comp>},
};

constexpr PageField ImageFields[] = {
    {"ScanPageWidth", Text<&P::ScanPageWidth>},
    {"ScanPageLength", Text<&P::ScanPageLength>},
    {"BitsPerSample", Text<&P::BitsPerSample>},
    {"SamplesPerPixel", Text<&P::SamplesPerPixel>},
    {"Photo", Text<&P::Photo>},
    {"Planar", Text<&P::Planar>},
    {"Comp", Text<&P::Comp>},
    {"bProcess", Always<0>},
    {"TransferWidthSync", Text<&P::TransferWidthSync>},
    {"Width", Text<&P::Width>},
    {"Length", Text<&P::Length>},
    {"XRes", Text<&P::XRes>},
    {"YRes", Text<&P::YRes>},
    {"Fillorder", Always<0>},
    {"TrueWidth", Text<&P::TrueWidth>},
    {"TrueLength", Text<&P::TrueLength>},
    {"TrueBitsPerSample", Text<&P::TrueBitsPerSample>},
    {"TrueSamplesPerPixel", Text<&P::TrueSamplesPerPixel>},
    {"NegaPosi", Text<&P::NegaPosi>},
    {"NegaPosiJudge", Text<&P::NegaPosiJudge>},
    {"Brightness", Text<&P::Brightness>},
    {"Contrast", Text<&L::Contrast>},
    {"ScannerState", Text<&P::ScannerState>},
    {"ScannerState2", Text<&P::ScannerState2>},
    {"PresentTransferLine", Always<1>},
    {"XPosition", Text<&P::XPosition>},
    {"YPosition", Text<&P::YPosition>},
    {"Margin", Text<&P::Margin>},
    {"UpperOffsetLine", Text<&P::UpperOffsetLine>},
    {"LowerOffsetLine", Text<&P::LowerOffsetLine>},
    {"EdgeEmphasis", Text<&L::EdgeEmphasis>},
    {"FrontDropOut", Text<&L::FrontDropOut>},
    {"BackDropOut", Text<&L::BackDropOut>},
    {"ColorEmphasis", Text<&L::ColorEmphasis>},
    {"pbGammaData", Text<&L::pbGammaData>},
    {"pFrontBackShadingData", Text<&L::pFrontBackShadingData>},
    {"CondenserLensPosition", Always<0>},
    {"UsedBitsPerSample", Text<&P::UsedBitsPerSample>},
    {"AEFaintAdjustment", Text<&P::AEFaintAdjustment>},
    {"BorderMode", Text<&P::BorderMode>},
    {"ImageSensorValidWidth", Text<&P::ImageSensorValidWidth>},
    {"AbsoluteXPosition", Text<&L::AbsoluteXPosition>},
    {"AbsoluteYPosition", Text<&L::AbsoluteYPosition>},
    {"CropDetect", Text<&P::CropDetect>},
    {"CropMethod", Text<&L::CropMethod>},
    {"TransparencyType", Text<&P::TransparencyType>},
    {"AddScaleWidth", Text<&P::AddScaleWidth>},
    {"AddScaleLength", Text<&P::AddScaleLength>},
    {"BoderMaginMM", Text<&P::BoderMaginMM>},
    {"lpDetectBarcodeInfo", Text<&P::lpDetectBarcodeInfo>},
    {"lpOcrArea", Always<nullptr>},
    {"ImageWidthRatio", Text<&P::ImageWidthRatio>},
    {"ImageLengthRatio", Text<&P::ImageLengthRatio>},
    {"TextEnhancedMode", Text<&P::TextEnhancedMode>},
    {"TextEnhancedBrightness", Text<&P::TextEnhancedBrightness>},
    {"Page_Packing_Mode", Text<&L::Page_Packing_Mode>},
    {"lpAddonInfo", Text<&P::lpAddonInfo>},
    {"FilterIndex", Text<&P::FilterIndex>},
};

using A = ADDONINFO;
struct AddonField {
    const char* name;
    int A::*value;
};
constexpr AddonField AddonFields[] = {{"lScannerOffsetX", &A::lScannerOffsetX},
                                      {"lScannerOffsetY", &A::lScannerOffsetY},
                                      {"lPaperOffsetX", &A::lPaperOffsetX},
                                      {"lPaperOffsetY", &A::lPaperOffsetY},
                                      {"lEndorserAddonType", &A::lEndorserAddonType},
                                      {"lDocumentOrientation", &A::lDocumentOrientation},
                                      {"lEndorserOrientation", &A::lEndorserOrientation},
                                      {"lEndorserCharacterOrder", &A::lEndorserCharacterOrder},
                                      {"lFont", &A::lFont}};
void LogAddonField(const char* name, int value) {
    WriteDriverLogF("lpAddonParam->%s = %s", name, NumberText(value).c_str());
}
} // namespace

void LogPageDescription(const FilterParameter& page) {
    for (const auto& [name, text] : Description) WriteDriverLogF("lpForwardTags->%s = %s", name, text(page).c_str());
}

void LogAddonInfo(const ADDONINFO& info) {
    for (const auto& [name, value] : AddonFields) LogAddonField(name, info.*value);
    LogAddonField("bEndorserSmallFont", info.bEndorserSmallFont);
    WriteDriverLogF("lpAddonParam->stAddString = %s", info.stAddString);
}

void LogImageParameters(const FilterParameter& parameter) {
    WriteDriverLog("Parameters are");
    for (const auto& [name, text] : ImageFields) WriteDriverLogF("  %s=%s", name, text(parameter).c_str());
}
