#include "driver/FilterProcess/steps/page_size.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>

ImagePtr PadWithZeros(ImagePtr image, int height) {
    if (image->GetHeight() >= height) return image;
    CImageInfo format = CImageInfo::View(*image);
    format.SetHeight(height);
    ImagePtr longer = format.CloneFormat();
    unsigned char* const end = std::copy_n(image->GetBuffer(), image->GetSize(), longer->GetBuffer());
    std::fill_n(end, longer->GetSize() - image->GetSize(), 0);
    return longer;
}

ImagePtr FLTPageSize(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image) return nullptr;
    return NullOnFailure([&] {
        image = FLTSkewCorrection(std::move(image), parameter, context, flags);
        if (parameter.Is(FilterState::AutoSize)) {
            image = FLTPreDetectPageSize(std::move(image), parameter, context, flags);
        } else if (image) {
            image = PadWithZeros(std::move(image), parameter.Length);
            image->SetHeight(parameter.Length);
        }
        if (!image) ThrowError(PixError::NoMemory);
        return std::move(image);
    });
}
