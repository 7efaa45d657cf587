// The first step and the last: the page is cut out of the scanned lines, and gets the width that the host was told
#include "driver/FilterProcess/steps/steps.h"
#include "KorClassLib/bit_lines.h"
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
    image->SetWidth(std::min(parameter.TrueWidth, image->GetWidth() - left));
    if (image->GetBitsPerPixel() == 1 && left % 8 != 0) // packing drops whole bytes only
        ShiftLineBits(image->GetBuffer(), left % 8, image->Sync(), image->GetHeight());
    image->PackLines(left);
    if (flags & FirstBlock) image->DeleteLines(0, parameter.YPosition);
    if (parameter.TrueLength < image->GetHeight()) image->SetHeight(parameter.TrueLength);
    return image;
}

ImagePtr FLTFinish(ImagePtr image, FilterParameter& parameter, FilterContext&, int) {
    if (!image) return nullptr;
    const int width = parameter.GetFinalWidth();
    image = PadWhite(std::move(image), width, 0);
    image->SetWidth(width);
    image->PackLines();
    return image;
}
