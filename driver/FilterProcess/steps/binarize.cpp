// Grey becomes black and white. The scanner does that itself, except with text enhancement.
#include "driver/FilterProcess/libraries/korip_filters.h"
#include "driver/FilterProcess/libraries/text_binarizers.h"
#include "driver/FilterProcess/steps/steps.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <span>

static std::unique_ptr<CFilter> CreateTextBinarizer(const FilterParameter& parameter) {
    enum Mode { Adaptive, Table };
    if (parameter.TextEnhancedMode == Adaptive) return std::make_unique<CLumi>();
    if (parameter.TextEnhancedMode == Table) return std::make_unique<CBrindleEx>(parameter.TextEnhancedBrightness);
    ShowNoCodeHere("FilterProcess");
    ThrowError(PixError::Software);
}

static std::unique_ptr<CFilter> CreateBinarizer(const FilterParameter& parameter) {
    if (parameter.Is(FilterState::TextEnhanced)) return CreateTextBinarizer(parameter);
    if (parameter.Is(FilterState::Dither)) return std::make_unique<CBinalise>(korip::ErrorDiffusion, 128);
    return std::make_unique<CBinalise>(korip::FixedThreshold, 255 - parameter.GetBrightness());
}

// A library that fails leaves the result as it was, which would pass for the page. Its answer does not tell: that of
// lvlib32 is not known.
static void RunOrThrow(CFilter& binarizer, CImageInfo& result, CImageInfo& image, int flags) {
    constexpr unsigned char Untouched = 0x5A, Inverted = 0xA5; // as no page is all over
    const std::span bytes(result.GetBuffer(), result.GetSize());
    std::ranges::fill(bytes, Untouched);
    binarizer.Run(result, image, flags);
    if (std::ranges::all_of(bytes, [](int byte) { return byte == Untouched || byte == Inverted; }))
        ThrowError(PixError::Software);
}

ImagePtr FLTBinarize(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags) {
    if (!image || parameter.TrueBitsPerSample != 1) return image;
    if (image->GetBitsPerPixel() == 1 && parameter.Photo == 0) image->SetBlackIsZero(false);
    if (image->GetBitsPerPixel() != 8) return image;
    return NullOnFailure([&] {
        if (!context.m_cfBin) context.m_cfBin = CreateBinarizer(parameter);
        if (parameter.Is(FilterState::TextEnhanced)) image->AlignLines(4);
        ImagePtr result = NewImageLike(*image, image->GetWidth(), image->GetHeight(), 1);
        result->SetPolarity(false);
        RunOrThrow(*context.m_cfBin, *result, *image, flags);
        result->SetPolarity(true);
        if (parameter.Photo == 0) result->SetBlackIsZero(true);
        return result;
    });
}
