// The description of a page: it goes to the filter thread before the page's data, and to steps that filter an image
#include "driver/FilterProcess/barcode/barcode_info.h"
#include "driver/FilterProcess/detect/patch_code.h"
#include "driver/log/driver_log.h"
#include "driver/log/queue_log.h"
#include "driver/scan/queue_traffic.h"
#include "driver/scan/rescan/re_sampling.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "KorClassLib/millimetres.h"
#include "KorClassLib/round_up.h"
#include <cstdlib>

namespace {
constexpr int ThreePlanes = 5000;

template <class Flag> unsigned Join(std::initializer_list<std::pair<Flag, bool>> flags) {
    unsigned word = 0;
    for (const auto& [flag, isSet] : flags)
        if (isSet) word |= static_cast<unsigned>(flag);
    return word;
}

// The filter thread looks for the paper once more only where it has set the page straight.
bool LooksForPaper(Driver& d, bool onFilterThread) {
    return IsSizeFoundInImage(d) && (!onFilterThread || (d.Deskew != 0 && d.TagAutoSizeOption == 0));
}

// The processing that the settings ask for. The scanner does shading, gamma and edges itself.
void SetRequests(Driver& d, ForwardTags& tags, bool forFilterThread, bool enhancesText) {
    const bool front = d.m_bKor_Front;
    const bool blankSkip = SkipsBlankPages(d), prescan = d.TagPreScan != 0;
    using enum FilterState;
    tags.lScannerState = Join<FilterState>(
        {{Deskew, d.Deskew != 0},
         {AutoSize, LooksForPaper(d, forFilterThread)},
         {PreScan, prescan},
         {FilterState::BlankSkip, blankSkip},
         {AutoContrast, d.ContrastAuto != 0},
         {AutoBrightness, d.IsAutoBrightness()},
         {Margin, d.Margin != 0},
         {NotchErase, d.TagNotchErase != 0},
         {DustErase, d.TagGomiErase != 0},
         {Front, front},
         {Dither, !enhancesText && d.BitsPerSample == 1 && DitherPattern(d) == DitherPatternOfScanner},
         {Gamma, d.Gamma != 0},
         {Median, d.MedianFilter != 0},
         {TextEnhanced, enhancesText},
         {SmoothingColor, d.FilterEnhancedColorInternal != 0},
         {PageRotation, d.IsPageRotationOn()},
         {Spread, d.TagSpreadSize != 0},
         {ScannerShading, true},
         {ScannerGamma, true},
         {ScannerEdge, true},
         {Barcode, tags.lDetectBarcodeInfo != nullptr},
         {PatchCode, front && SeparatesByPatchCode(d)}});
    tags.lScannerState2 = Join<FilterState2>({{FilterState2::BlankSkip, blankSkip},
                                              {FilterState2::PreScan, prescan},
                                              {FilterState2::ThinLine, d.FilterIncreaseThinLine != 0},
                                              {FilterState2::AddOn, d.IsTextPutIntoImage()}});
}

std::shared_ptr<DETECT_BARCODE_INFO> WantedBarcodes(Driver& d) {
    LongTag& read = d.m_bKor_Front ? d.BarAutoReadFront : d.BarAutoReadBack;
    return read != 0 ? BuildBarcodeInfo(d) : nullptr;
}

struct PageTerritory {
    ImageTerritoryInfo image, withMargin;
};
PageTerritory FindTerritory(Driver& d, const PaperPixels& paper, int resolution = 0, bool asFed = false) {
    return {d.ImageTerritory(paper, resolution, asFed),
            d.ImageTerritoryPLUS_Margin(paper, d.GetDeskewMargin(), resolution, 0, asFed)};
}

ForwardTags Describe(Driver& d, const PageTerritory& page, bool forFilterThread, const ImageForm& form) {
    const bool enhancesText = !form.keepPixelBytes && d.FilterTextEnhanced != 0, colour = form.samples == 3;
    ForwardTags tags;
    tags.lDetectBarcodeInfo = WantedBarcodes(d);
    SetRequests(d, tags, forFilterThread, enhancesText);

    tags.lImageWidth = page.withMargin.ImageWidthPLUS;
    tags.lImageLength = page.withMargin.ImageLengthPLUS;
    tags.lXPosition = tags.lAbsoluteXPosition = std::abs(page.withMargin.ImageXPositionPLUS);
    tags.lYPosition = tags.lAbsoluteYPosition = std::abs(page.withMargin.ImageYPositionPLUS);
    tags.lTrueImageWidth = tags.lScanPageWidth = page.image.ImageWidthPLUS;
    tags.lTrueImageLength = tags.lScanPageLength = page.image.ImageLengthPLUS;
    const AreaPixels area = page.image.GetHostArea();
    tags.lAreaX = area.X;
    tags.lAreaY = area.Y;
    tags.lAddScaleWidth = area.Width;
    tags.lAddScaleLength = area.Length;
    tags.lMargin = PixelsFromMillimetres(d.Marginmm, d.XResolution.Dpi());
    tags.lBorderMaginMM = d.BorderMarginMM;

    tags.lTrueBitsPerSample = form.bits;
    tags.lTrueSamplesPerPixel = form.samples;
    tags.lBitsPerSample = tags.lUsedBitsPerSample = enhancesText ? 8 : form.bits;
    tags.lImaneNegaPosiPolarity = 1;
    tags.lBrightness = d.Brightness;
    tags.lContrast = d.Contrast;
    tags.lFilterEdgeEmphasisIntensity = d.EdgeEmphasisIntensity;
    tags.lFilterCropDetect = d.CropDetect;
    tags.lFilterCropMethod = d.CropMethod;
    if (!colour) {
        tags.lFrontDropOut = d.DropOutFront;
        tags.lBackDropOut = d.DropOutBack;
        tags.lColorEnhance = d.m_bKor_Front ? d.ColorEmphasisFront : d.ColorEmphasisBack;
    }
    tags.lTransparencyType = d.TransparencyType;
    tags.lTextEnhancedMode = d.GetTextEnhancedMode();
    tags.lTextEnhancedBrightness = d.TextEnhanceBrightness.GetSignedLevel();
    tags.lPagePackingMode = d.GetPagePackingMode();
    return tags;
}

void PutDescription(Driver& d, ForwardTags tags) {
    PutTags(d, {{TagId::BitsPerSample, tags.lBitsPerSample},
                {TagId::SamplesPerPixel, tags.lSamplesPerPixel},
                {TagId::Compression, tags.lCompression},
                {TagId::PhotoMetric, tags.lPhotometricInterpretation},
                {TagId::PlanarConfiguration, tags.lPlanarConfiguration},
                {TagId::ImageWidth, tags.lImageWidth},
                {TagId::ImageLength, tags.lImageLength}});
    auto record = std::make_unique<ForwardTags>(std::move(tags));
    d.PutBuffer(d.m_qScan, std::make_unique<SDKMsgTagRecordC<ForwardTags>>(TagId::ForwardTags, std::move(record)));
}
void LogPlace(Driver& d, const ImageTerritoryInfo& image) {
    if (!IsDriverLogOn()) return;
    const std::pair<const char*, int> lines[] = {
        {"ImageTerritory->TrueImageXPositionPLUS", image.TrueImageXPositionPLUS},
        {"ImageTerritory->TrueImageYPositionPLUS", image.TrueImageYPositionPLUS},
        {"ImageTerritory->TrueImageWidthPLUS", image.TrueImageWidthPLUS},
        {"ImageTerritory->TrueImageLengthPLUS", image.TrueImageLengthPLUS},
        {"XPosition", d.XPosition},
        {"YPosition", d.YPosition},
        {"Image Length", d.ImageLength}};
    for (const auto& [name, pixels] : lines) WriteDriverLogF("%s = %d[pixl]", name, pixels);
}

// A page that went through the filters in the driver's buffer is described by its image.
void PutFilteredImage(Driver& d, const CPageImageBuffer& page) {
    WriteDriverLog("ScanForwardTags: put tags because lpImageData->bImageFilterDone");
    if (!page.pPage) {
        WriteDriverLog("lpImageData->pPage is NULL!");
        ThrowError(PixError::Software);
    }
    const CImageInfo& image = *page.pPage;
    PutTags(d, {{TagId::ImageWidth, image.GetWidth()},
                {TagId::ImageLength, image.GetHeight()},
                {TagId::BitsPerSample, image.GetBps()},
                {TagId::SamplesPerPixel, image.GetSpp()},
                {TagId::PlanarConfiguration, 1}});
    if (image.GetSpp() == 3) PutColourForm(d);
    WriteDriverLog("ScanForwardTags End");
}

// The whole width of the sensor, with the page's place on it
void PlaceOnSensor(Driver& d, ForwardTags& tags, const ImageTerritoryInfo& image, const PaperPixels& paper) {
    tags.lScanPageWidth = d.XResolution.Dpi() * SensorDots / d.Inquiry().GetBasicX();
    tags.lScanPageLength = paper.FeedLength;
    tags.lXPosition = image.ImageXPositionPLUS;
    tags.lYPosition = 0;
}
} // namespace

void SDK_DRIVERC::ScanForwardTagsProc(int flags) {
    WriteDriverLog("ScanForwardTags Start");
    LogWindowGeometry("ScanForwardTags START");
    SDKDriverBaseC::ScanForwardTags(flags);

    const bool separates = PatchcodeEnable == 1 && m_ReScanPatchResult.bBatchSep;
    if (separates && m_SeparatorForwardTags) { // the page behind a separator sheet goes on in that sheet's form
        ForwardTags tags = *std::exchange(m_SeparatorForwardTags, {});
        m_ReScanPatchResult = {};
        tags.lDetectBarcodeInfo = WantedBarcodes(*this);
        PutDescription(*this, std::move(tags));
        return WriteDriverLog("ScanForwardTags End");
    }
    const CPageImageBuffer& buffer = GetPageImageBuffer();
    if (buffer.bImageFilterDone && !buffer.bProcessAgain) return PutFilteredImage(*this, buffer);

    const PaperPixels paper = GetPaperSizePixels();
    const PageTerritory page = FindTerritory(*this, paper);
    ForwardTags tags = Describe(*this, page, true, {.samples = SamplesPerPixel, .bits = BitsPerSample});
    const bool colour = IsImageKind(ImageKind::Colour);
    tags.lSamplesPerPixel = 1; // of no account: the steps go by lTrueSamplesPerPixel and take colour pixel by pixel
    tags.lPlanarConfiguration = colour ? ThreePlanes : int(PlanarConfiguration);
    tags.lPhotometricInterpretation = colour || FilterTextEnhanced != 0 ? 1 : int(PhotoMetric);
    tags.lCompression = Compression;
    tags.lImageWidth = RoundUp(tags.lImageWidth, 4);
    tags.lTransferWidthSync = GetSyncFromWidth(page.withMargin.ImageWidthPLUS, false);
    if (BorderMode == 1) PlaceOnSensor(*this, tags, page.image, paper);

    if (separates && StartsJobItself(m_PatchResult.lCode)) {
        m_SeparatorForwardTags = tags;
        m_SeparatorForwardTags->lDetectBarcodeInfo.reset();
    }
    PutDescription(*this, std::move(tags));
    LogPlace(*this, page.image);
    WriteDriverLog("ScanForwardTags End");
}

void SDK_DRIVERC::SetupImageParameter(FilterParameter& parameter, const ImageForm& form) {
    ImageForm image = form;
    if (image.samples < 1) image.samples = SamplesPerPixel;
    if (image.bits < 1) image.bits = BitsPerSample;
    const PaperPixels paper = GetPaperSizePixels(form.resolution, form.asFed);
    ForwardTags tags = Describe(*this, FindTerritory(*this, paper, form.resolution, form.asFed), false, image);
    const bool enhancesText = !form.keepPixelBytes && FilterTextEnhanced != 0;
    tags.lSamplesPerPixel = image.samples;
    tags.lPhotometricInterpretation = enhancesText ? 1 : image.samples != 1 ? 2 : image.bits != 1;
    tags.lTransferWidthSync = GetByteSync(image);

    parameter.Clear();
    TakeForwardTags(tags, parameter);
    parameter.XRes = form.resolution ? Rational(form.resolution) : Rational(XResolution);
    parameter.YRes = form.resolution ? Rational(form.resolution) : Rational(YResolution);
    parameter.pbGammaData = &m_GammaData.of(m_bKor_Front);
    parameter.pFrontBackShadingData = &m_ShadingData;
    if (IsDriverLogOn()) LogImageParameters(parameter);
}
