// Automatic exposure: the middle of a page tells its brightness, and whether it is a negative
#include "driver/FilterProcess/libraries/korip_filters.h"
#include "driver/FilterProcess/steps/steps.h"
#include "KorClassLib/shared_library.h"

static void DumpHistogram(const CImageHistogram& histogram, const FilterContext& context, const char* setting) {
    const std::string file = context.GetText(setting);
    if (file.empty()) return;
    const std::string folder = GetSharedFolderPath(MakerFolder), path = folder + context.moduleName + "\\" + file;
    if (!folder.empty() && path.size() < MAX_PATH) histogram.SaveText(path.c_str());
}

static void FLTAutoExposure(const CImageInfo& page, FilterParameter& parameter, const FilterContext& context) {
    CImageInfo middle = CImageInfo::View(page);
    middle.CropCenter(context.GetSettingWithin(1, 100, "AE Area [%]", 60) / 100.0);
    CImageHistogram histogram;
    histogram.Compute(middle, parameter.UsedBitsPerSample);
    DumpHistogram(histogram, context, "Hist Row File");

    if (parameter.IsAutoNegaPosi()) parameter.NegaPosiJudge = CNPJudge().Judge(histogram);
    if (parameter.IsAutoBrightness()) {
        CAutoExposure exposure;
        exposure.SetFaint(parameter.AEFaintAdjustment);
        exposure.SetNegaPosi(parameter.NegaPosiJudge != 0);
        parameter.Brightness = exposure.Compute(histogram);
    }
    DumpHistogram(histogram, context, "Hist File");
}

ImagePtr FLTGamma(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!parameter.IsAutoNegaPosi()) parameter.NegaPosiJudge = parameter.NegaPosi;
    if (!image || !parameter.NeedsAutoExposure() || !IsWholePage(flags)) return image;
    try {
        FLTAutoExposure(*image, parameter, context);
    } catch (...) {
        LogStepFailure(); // the page is still good, with the usual brightness
    }
    return image;
}
