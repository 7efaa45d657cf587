// The first step and the last: the page is cut out of the scanned lines, and gets the width that the host was told
#include "driver/FilterProcess/steps/steps.h"
#include <algorithm>

// With a page that still has to be found, later steps do it.
ImagePtr FLTRowWindow(ImagePtr image, FilterParameter& parameter, FilterContext&, int flags) {
    if (!image) return nullptr;
    const int sensor = parameter.ImageSensorValidWidth;
    if (parameter.Is(FilterState::Deskew) || parameter.Is(FilterState::AutoSize)) {
        if (sensor > 0 && sensor < image->GetWidth()) image->SetWidth(sensor);
        return image;
    }
    if (flags & WholePage) image->DeleteLines(0, parameter.UpperOffsetLine);
    const int centred = std::max((sensor - parameter.ScanPageWidth) / 2, 0);
    const int left = std::clamp(centred + parameter.XPosition, 0, image->GetWidth());
    const int top = flags & FirstBlock ? std::clamp(parameter.YPosition, 0, image->GetHeight()) : 0;
    CutTo(*image,
          {left, top, std::min(parameter.TrueWidth, image->GetWidth() - left),
           std::min(parameter.TrueLength, image->GetHeight() - top)},
          1);
    return image;
}

ImagePtr FLTPageArea(ImagePtr image, FilterParameter& parameter, FilterContext&, int) {
    if (!image) return nullptr;
    const ImageArea area{parameter.AreaX, parameter.AreaY, parameter.AddScaleWidth, parameter.AddScaleLength};
    const bool isWhole = area.width >= parameter.TrueWidth && area.height >= parameter.TrueLength;
    if (area.x == 0 && area.y == 0 && isWhole) return image;
    return NullOnFailure([&] {
        image = PadWhite(std::move(image), area.x + area.width, area.y + area.height);
        CutTo(*image, area, 4);
        parameter.PaperWidth = std::max(parameter.PaperWidth - area.x, 0);
        parameter.PaperLength = std::max(parameter.PaperLength - area.y, 0);
        return std::move(image);
    });
}

ImagePtr FLTFinish(ImagePtr image, FilterParameter& parameter, FilterContext&, int) {
    if (!image) return nullptr;
    const int width = parameter.GetFinalWidth();
    image = PadWhite(std::move(image), width, 0);
    image->SetWidth(width);
    image->PackLines();
    return image;
}
