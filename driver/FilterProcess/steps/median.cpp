// The median filter. It needs the line below, so in blocks its output is one line late until the last.
#include "driver/FilterProcess/libraries/korip_filters.h"
#include "driver/FilterProcess/steps/steps.h"

ImagePtr FLTMedian(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || image->GetBps() != 8) return image;
    if (!parameter.Is(FilterState::Median) && context.GetSetting("Median") == 0) return image;
    return NullOnFailure([&] {
        if (!context.m_cfMedian) context.m_cfMedian = std::make_unique<CMedian>();
        if (EndsSeveralBlocks(flags)) {
            ImagePtr longer = NewImageLike(*image, image->GetWidth(), image->GetHeight() + 1);
            context.m_cfMedian->Finish(*longer, *image);
            return longer;
        }
        CImageInfo inPlace = CImageInfo::View(*image);
        context.m_cfMedian->Run(inPlace, *image, flags);
        image->SetHeight(inPlace.GetHeight());
        return std::move(image);
    });
}
