// The description of a page: it goes to the filter thread before the page's data, and to steps that filter an image
#include "driver/FilterProcess/barcode/barcode_info.h"
#include "driver/log/driver_log.h"
#include "driver/log/record_log.h"
#include "driver/scan/geometry/rotation.h"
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
void SetRequests(Driver& d, FilterParameter& page, bool forFilterThread, bool enhancesText) {
    const bool front = d.m_bKor_Front;
    const bool blankSkip = SkipsBlankPages(d), prescan = d.TagPreScan != 0;
    using enum FilterState;
    page.ScannerState = Join<FilterState>(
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
         {Barcode, page.lpDetectBarcodeInfo != nullptr},
         {PatchCode, front && SeparatesByPatchCode(d)}});
    page.ScannerState2 = Join<FilterState2>({{FilterState2::BlankSkip, blankSkip},
                                             {FilterState2::PreScan, prescan},
                                             {FilterState2::ThinLine, d.FilterIncreaseThinLine != 0},
                                             {FilterState2::AddOn, d.IsTextPutIntoImage()},
                                             {FilterState2::Turned, d.m_nSideRotation.of(front) != Turn()},
                                             {FilterState2::Measured, d.TagAutoSize != 0 && !IsSizeFoundOnce(d)}});
}

struct PageTerritory {
    ImageTerritoryInfo image, withMargin;
};
PageTerritory FindTerritory(Driver& d, const PaperPixels& paper, int resolution = 0, bool asFed = false) {
    return {d.ImageTerritory(paper, resolution, asFed),
            d.ImageTerritoryPLUS_Margin(paper, d.GetDeskewMargin(), resolution, 0, asFed)};
}

// A sheet that the scanner keeps may have been scanned before the host chose deskew, without the room around the page
// that this wants. Then the page begins where the scan does.
void BeginWithScan(Driver& d, const ImageTerritoryInfo& wanted, const ImageForm& form, FilterParameter& page) {
    if (d.Deskew == 0 || !d.IsReSampled() || !d.m_ScannerState.Is(bScan)) return;
    const RECT& scanned = d.m_WindowRect.of(d.m_bKor_Front);
    const int resolution = form.resolution ? form.resolution : d.XResolution.Dpi();
    const auto missing = [&](int start, int wantedStart) {
        return std::max(start * resolution / int(d.m_wBaseResolution) - wantedStart, 0);
    };
    const int x = -missing(scanned.left, wanted.TrueImageXPositionPLUS);
    const int y = -missing(scanned.top, wanted.TrueImageYPositionPLUS);
    RECT moved{x, y, x, y}; // in the scanner, and then in the image, which may be turned
    if (!form.asFed) RotateRect(0, 0, moved, d.GetImageRotation(true));
    page.XPosition = std::max(page.XPosition + int(moved.left), 0);
    page.YPosition = std::max(page.YPosition + int(moved.top), 0);
}

OnlyLogged DescribeForLog(Driver& d, const FilterParameter& page, bool colour) {
    OnlyLogged shown{.Contrast = d.Contrast,
                     .EdgeEmphasis = d.EdgeEmphasisIntensity,
                     .AbsoluteXPosition = page.XPosition,
                     .AbsoluteYPosition = page.YPosition,
                     .CropMethod = d.CropMethod,
                     .Page_Packing_Mode = d.GetPagePackingMode()};
    if (colour) return shown;
    shown.ColorEmphasis = d.m_bKor_Front ? d.ColorEmphasisFront : d.ColorEmphasisBack;
    shown.FrontDropOut = d.DropOutFront;
    shown.BackDropOut = d.DropOutBack;
    return shown;
}

FilterParameter Describe(Driver& d, const PageTerritory& territory, bool forFilterThread, const ImageForm& form) {
    const bool enhancesText = !form.keepPixelBytes && d.FilterTextEnhanced != 0;
    FilterParameter page;
    page.lpDetectBarcodeInfo = BuildBarcodeInfo(d);
    SetRequests(d, page, forFilterThread, enhancesText);

    page.Width = territory.withMargin.ImageWidthPLUS;
    page.Length = territory.withMargin.ImageLengthPLUS;
    page.XPosition = std::abs(territory.withMargin.ImageXPositionPLUS);
    page.YPosition = std::abs(territory.withMargin.ImageYPositionPLUS);
    BeginWithScan(d, territory.withMargin, form, page);
    page.TrueWidth = page.ScanPageWidth = territory.image.ImageWidthPLUS;
    page.TrueLength = page.ScanPageLength = territory.image.ImageLengthPLUS;
    const AreaPixels area = territory.image.GetHostArea();
    page.AreaX = area.X;
    page.AreaY = area.Y;
    page.AddScaleWidth = area.Width;
    page.AddScaleLength = area.Length;
    page.Margin = PixelsFromMillimetres(d.Marginmm, d.XResolution.Dpi()); // 0 while Margin is off
    page.BoderMaginMM = d.BorderMarginMM;

    page.TrueBitsPerSample = form.bits;
    page.TrueSamplesPerPixel = form.samples;
    page.BitsPerSample = page.UsedBitsPerSample = enhancesText ? 8 : form.bits;
    page.NegaPosi = 1;
    page.Brightness = d.Brightness;
    page.CropDetect = d.CropDetect;
    page.TransparencyType = d.TransparencyType;
    page.TextEnhancedMode = d.GetTextEnhancedMode();
    page.TextEnhancedBrightness = d.TextEnhanceBrightness.GetSignedLevel();
    page.forLog = DescribeForLog(d, page, form.samples == 3);
    return page;
}

void PutDescription(Driver& d, FilterParameter page) {
    PutTags(d, {{TagId::BitsPerSample, page.BitsPerSample},
                {TagId::SamplesPerPixel, page.SamplesPerPixel},
                {TagId::Compression, page.Comp},
                {TagId::PhotoMetric, page.Photo},
                {TagId::PlanarConfiguration, page.Planar},
                {TagId::ImageWidth, page.Width},
                {TagId::ImageLength, page.Length}});
    auto record = std::make_unique<FilterParameter>(std::move(page));
    d.PutBuffer(d.m_qScan, std::make_unique<SDKMsgTagRecordC<FilterParameter>>(TagId::ForwardTags, std::move(record)));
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

// The whole width of the sensor, with the page's place on it. No model offers this border mode.
void PlaceOnSensor(Driver& d, FilterParameter& page, const ImageTerritoryInfo& image, const PaperPixels& paper) {
    page.ScanPageWidth = d.XResolution.Dpi() * SensorDots / d.Inquiry().GetBasicX();
    page.ScanPageLength = paper.FeedLength;
    page.XPosition = image.ImageXPositionPLUS;
    page.YPosition = 0;
}
} // namespace

void SDK_DRIVERC::ScanForwardTagsProc(int flags) {
    WriteDriverLog("ScanForwardTags Start");
    LogWindowGeometry("ScanForwardTags START");
    m_Keys.NotePage();
    SDKDriverBaseC::ScanForwardTags(flags);

    const CPageImageBuffer& buffer = GetPageImageBuffer();
    if (buffer.bImageFilterDone && !buffer.bProcessAgain) return PutFilteredImage(*this, buffer);

    const PaperPixels paper = GetPaperSizePixels();
    const PageTerritory territory = FindTerritory(*this, paper);
    FilterParameter page = Describe(*this, territory, true, {.samples = SamplesPerPixel, .bits = BitsPerSample});
    const bool colour = IsImageKind(ImageKind::Colour);
    page.SamplesPerPixel = 1; // of no account: the steps go by TrueSamplesPerPixel and take colour pixel by pixel
    page.Planar = colour ? ThreePlanes : int(PlanarConfiguration);
    page.Photo = colour || FilterTextEnhanced != 0 ? 1 : int(PhotoMetric);
    page.Comp = Compression;
    page.Width = RoundUp(page.Width, 4);
    page.TransferWidthSync = GetSyncFromWidth(territory.withMargin.ImageWidthPLUS, false);
    if (BorderMode == 1) PlaceOnSensor(*this, page, territory.image, paper);

    PutDescription(*this, std::move(page));
    LogPlace(*this, territory.image);
    WriteDriverLog("ScanForwardTags End");
}

void SDK_DRIVERC::SetupImageParameter(FilterParameter& parameter, const ImageForm& form) {
    ImageForm image = form;
    if (image.samples < 1) image.samples = SamplesPerPixel;
    if (image.bits < 1) image.bits = BitsPerSample;
    const PaperPixels paper = GetPaperSizePixels(form.resolution, form.asFed);
    parameter = Describe(*this, FindTerritory(*this, paper, form.resolution, form.asFed), false, image);
    const bool enhancesText = !form.keepPixelBytes && FilterTextEnhanced != 0;
    parameter.SamplesPerPixel = image.samples;
    parameter.Photo = enhancesText ? 1 : image.samples != 1 ? 2 : image.bits != 1;
    parameter.TransferWidthSync = GetByteSync(image);
    parameter.XRes = form.resolution ? Rational(form.resolution) : Rational(XResolution);
    parameter.YRes = form.resolution ? Rational(form.resolution) : Rational(YResolution);
    parameter.forLog.pbGammaData = &m_GammaData.of(m_bKor_Front);
    parameter.forLog.pFrontBackShadingData = &m_ShadingData;
    if (IsDriverLogOn()) LogImageParameters(parameter);
}
