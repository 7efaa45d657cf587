// What the steps share
#include "driver/FilterProcess/steps/steps.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/bit_lines.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

void LogStepFailure() { WriteDriverLogF("Filter step failed with %d", CaughtError()); }

ImagePtr NewImageLike(const CImageInfo& model, int width, int height, int bits) {
    auto image = std::make_unique<CImageInfo>(
        CImageInfo::Aligned(width, height, bits ? bits : model.GetBps(), model.GetSpp(), model.GetRGBOrder()));
    image->SetResolution(model.GetXResolution(), model.GetYResolution());
    image->SetPolarity(model.IsWhiteZero());
    return image;
}

ImagePtr PadWhite(ImagePtr image, int width, int height) {
    if (width <= image->GetWidth() && height <= image->GetHeight()) return image;
    ImagePtr page = NewImageLike(*image, std::max(width, image->GetWidth()), std::max(height, image->GetHeight()));
    if (!page->IsWhiteZero()) page->Invert();
    page->Paste(*image, 0, 0);
    return page;
}

void CutTo(CImageInfo& image, const ImageArea& area, int alignment) {
    image.DeleteLines(0, area.y);
    image.SetHeight(area.height);
    if (image.GetBitsPerPixel() == 1 && area.x % 8 != 0) // the lines lose whole bytes only
        ShiftLineBits(image.GetBuffer(), area.x % 8, image.Sync(), image.GetHeight());
    image.SetWidth(area.width);
    image.AlignLines(alignment, area.x);
}
