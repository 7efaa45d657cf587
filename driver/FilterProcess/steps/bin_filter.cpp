// Cleans a black and white image, and reverses it. In blocks the cleaning is one line late until the last.
#include "driver/FilterProcess/libraries/korip_filters.h"
#include "driver/FilterProcess/steps/steps.h"

static int CleaningMode(const FilterParameter& parameter) {
    return (parameter.Is(FilterState::NotchErase) ? korip::EraseNotches : 0) |
           (parameter.Is(FilterState::DustErase) ? korip::EraseDots : 0) |
           (parameter.Is(FilterState2::ThinLine) ? korip::WidenThinLines : 0);
}

static ImagePtr Clean(CImageInfo& image, const FilterParameter& parameter, FilterContext& context, int flags) {
    if (!context.m_cfBinFilter) context.m_cfBinFilter = std::make_unique<CBinFilter>(CleaningMode(parameter));
    image.SetWhiteIsZero(true); // the library takes set bits for the print
    ImagePtr clean = NewImageLike(image, image.GetWidth(), image.GetHeight() + (EndsSeveralBlocks(flags) ? 1 : 0));
    context.m_cfBinFilter->Run(*clean, image, flags);
    return clean;
}

ImagePtr FLTBinFilter(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || image->GetBps() != 1) return image;
    if (parameter.NeedsBinaryCleanup()) image = NullOnFailure([&] { return Clean(*image, parameter, context, flags); });
    if (image && parameter.IsReversed()) image->Invert();
    return image;
}
