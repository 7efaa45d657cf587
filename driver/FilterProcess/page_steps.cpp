// Steps that a page goes through on its way to the host. Each takes the image over and gives it on; null goes through.
#include "driver/FilterProcess/filter_steps.h"
#include "driver/sdk_driver.h"
#include <algorithm>
#include <cstring>

// Cuts the page out of the scanned image. With a page that still has to be found, later steps do it.
ImagePtr SDK_DRIVERC::FLTRowWindow(ImagePtr image, FilterParameter& parameter, int flags) {
    if (!image) return nullptr;
    const int sensor = parameter.ImageSensorValidWidth;
    if (parameter.Is(FilterState::Deskew) || parameter.Is(FilterState::AutoSize)) {
        if (sensor > 0 && sensor < image->GetWidth()) image->SetWidth(sensor);
        return image;
    }
    if (flags & WholePage) image->DeleteLines(0, parameter.UpperOffsetLine);
    const int left = std::max((sensor - parameter.ScanPageWidth) / 2, 0) + parameter.XPosition;
    image->SetWidth(parameter.TrueWidth);
    image->PackLines(left);
    if (flags & FirstBlock) image->DeleteLines(0, parameter.YPosition);
    if (parameter.TrueLength < image->GetHeight()) image->SetHeight(parameter.TrueLength);
    return image;
}

// The same picture on a wider white page
static ImagePtr WidenedImage(const CImageInfo& image, int width) {
    auto wide = std::make_unique<CImageInfo>(
        CImageInfo::Aligned(width, image.GetHeight(), image.GetBps(), image.GetSpp(), image.GetRGBOrder()));
    wide->SetPolarity(image.IsWhiteZero());
    std::memset(wide->GetBuffer(), image.IsWhiteZero() ? 0x00 : 0xFF, wide->GetSize());
    wide->SetResolution(image.GetXResolution(), image.GetYResolution());
    wide->Paste(image, 0, 0);
    return wide;
}

ImagePtr SDK_DRIVERC::FLTFinish(ImagePtr image, FilterParameter& parameter, int) {
    if (!image) return nullptr;
    const int width = parameter.GetFinalWidth();
    if (width > image->GetWidth())
        image = WidenedImage(*image, width);
    else
        image->SetWidth(width);
    image->PackLines();
    return image;
}
