// The two steps that look for the paper's rectangle: automatic size cuts away what is around it, border removal paints
// that.
#include "driver/FilterProcess/libraries/clip_image.h"
#include "driver/FilterProcess/libraries/width_detect.h"
#include "driver/FilterProcess/steps/page_size.h"
#include "KorClassLib/millimetres.h"
#include <algorithm>

namespace {
void EnsureResolution(CImageInfo& image, const FilterParameter& parameter) {
    if (image.GetXResolution() == 0 || image.GetYResolution() == 0)
        image.SetResolution(parameter.XRes.IntegerPart(), parameter.YRes.IntegerPart());
}

void AddMargin(CWidthDetect& paper, int millimetres, const CImageInfo& image) {
    paper.Inflate(PixelsFromMillimetres(millimetres, image.GetXResolution()),
                  PixelsFromMillimetres(millimetres, image.GetYResolution()));
}

ImageArea FindPageArea(const CImageInfo& image, const FilterParameter& parameter, const FilterContext& context) {
    CWidthDetect paper;
    paper.SetDefaultArea(
        {0, parameter.UpperOffsetLine, image.GetWidth(), image.GetHeight() - parameter.GetTotalOffsetLines()});
    paper.SetThresholds(context.preDetectThresholds.first, context.preDetectThresholds.second);
    paper.SetSheetsBox();
    paper.Detect(*image.GetHeader());
    const ImageArea found = paper.GetArea();
    AddMargin(paper, parameter.BorderMode == BorderIsMargin ? parameter.BoderMaginMM : 0, image);
    paper.ClipTo(image.GetArea());
    const bool isEmpty = paper.GetArea().width <= 0 || paper.GetArea().height <= 0;
    return isEmpty ? found : paper.GetArea(); // a negative margin may be larger than the paper
}

// By what the deskew has measured, for a sheet that shows no edges. One that nearly fills its page is as large.
ImageArea StraightSheet(const CImageInfo& image, const FilterParameter& parameter) {
    constexpr double Nearly = 0.9;
    const int width = image.GetWidth(), height = image.GetHeight();
    const bool isSmall = parameter.PaperWidth < Nearly * width || parameter.PaperLength < Nearly * height;
    return isSmall ? ImageArea{0, 0, parameter.PaperWidth, parameter.PaperLength} : ImageArea{0, 0, width, height};
}

// Without the ground that the user has asked for
ImageArea PageWithin(const CImageInfo& image, int margin) {
    const int x = std::max(margin, 0), y = x * image.GetYResolution() / std::max(image.GetXResolution(), 1);
    return {x, y, image.GetWidth() - 2 * x, image.GetHeight() - 2 * y};
}

// Crooked paper leaves wedges of ground inside its upright rectangle.
void PaintGround(CImageInfo& image, const CWidthDetect& paper, int red, int green, int blue) {
    image.FillOutside(paper.GetArea(), red, green, blue);
    if (!paper.IsCrooked()) return;
    for (int y = 0; y < image.GetHeight(); ++y) {
        const auto [first, end] = paper.GetColumns(y);
        image.FillRect({0, y, first, 1}, red, green, blue);
        image.FillRect({end, y, image.GetWidth() - end, 1}, red, green, blue);
    }
}
} // namespace

ImagePtr FLTPreDetectPageSize(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || !IsWholePage(flags) || !parameter.Is(FilterState::AutoSize)) return image;
    return NullOnFailure([&] {
        EnsureResolution(*image, parameter);
        const ImageArea area = FindPageArea(*image, parameter, context);
        ImagePtr page = NewImageLike(*image, area.width, area.height);
        CClipImage clip;
        clip.SetOrigin(0, 0);
        clip.SetRect(area);
        clip.Process(*page, *image);
        context.DumpImage(*page, "AutoSizeDebug");

        parameter.XPosition += area.x;
        parameter.YPosition += area.y;
        parameter.AddScaleWidth = area.width;
        parameter.AddScaleLength = area.height;
        return page;
    });
}

ImagePtr FLTImageMask(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || !IsWholePage(flags) || parameter.CropDetect == 0 || parameter.Is(FilterState::AutoSize)) return image;
    return NullOnFailure([&] {
        constexpr int InwardMillimetres = 2, White = 255;
        const auto shade = [&](const char* name) { return context.GetSettingWithin(0, White, name, White); };
        EnsureResolution(*image, parameter);
        const bool isStraight = parameter.PaperLength > 0; // and lies at the top left
        CWidthDetect paper;
        paper.SetDefaultArea(isStraight ? StraightSheet(*image, parameter) : PageWithin(*image, 0));
        paper.Detect(*image->GetHeader());
        if (isStraight || !parameter.Is(FilterState2::Turned))
            paper.KeepHead(PageWithin(*image, parameter.Margin), isStraight);
        AddMargin(paper, -context.GetSettingWithin(-100, 100, "Image Mask Inward [mm]", InwardMillimetres), *image);
        PaintGround(*image, paper, shade(image->GetSpp() == 3 ? "Image Mask Red" : "Image Mask Gray"),
                    shade("Image Mask Green"), shade("Image Mask Blue"));
        return std::move(image);
    });
}
