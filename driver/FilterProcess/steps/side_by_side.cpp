#include "driver/FilterProcess/steps/side_by_side.h"
#include "driver/FilterProcess/filter_context.h"
#include "KorClassLib/bit_lines.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <tuple>

namespace {
auto FormOf(const CImageInfo& image) {
    return std::tuple(image.GetBps(), image.GetSpp(), image.GetRGBOrder(), image.IsWhiteZero());
}
int PlanesOf(const CImageInfo& image) { return image.GetRGBOrder() == 1 ? image.GetSpp() : 1; }
int BitsOfLine(const CImageInfo& image) { return image.GetWidth() * image.GetBitsPerPixel() / PlanesOf(image); }

// Below the shorter page the joined one keeps its 0 bytes; with 1 bit a pixel it gets set bits.
void Place(CImageInfo& joined, const CImageInfo& page, int firstBit) {
    const int bits = BitsOfLine(page), planes = PlanesOf(page);
    for (ptrdiff_t line = 0; line < joined.GetHeight() * planes; ++line) {
        unsigned char* const target = joined.GetBuffer() + line * joined.Sync();
        if (line < page.GetHeight() * planes)
            CopyBits(target, firstBit, page.GetBuffer() + line * page.Sync(), bits);
        else if (page.GetBps() == 1)
            SetBitRun(target, firstBit, bits);
    }
}
} // namespace

ImagePtr CheckEdgeStrips(ImagePtr left, ImagePtr right, bool byteAligned, const FilterContext& context) {
    if (!left || !right) return left ? std::move(left) : std::move(right);
    context.DumpImage(*left, "DebugObahanLeft");
    context.DumpImage(*right, "DebugObahanRight");
    if (FormOf(*left) != FormOf(*right) || (left->GetBps() != 1 && left->GetBps() != 8)) ThrowError(PixError::Software);

    auto joined = std::make_unique<CImageInfo>(
        left->GetWidth() + right->GetWidth(), WholeBytes(BitsOfLine(*left) + BitsOfLine(*right), byteAligned ? 1 : 4),
        std::max(left->GetHeight(), right->GetHeight()), left->GetBps(), left->GetSpp(), left->GetRGBOrder());
    joined->SetPolarity(left->IsWhiteZero());
    joined->SetResolution(left->GetXResolution(), left->GetYResolution());
    Place(*joined, *left, 0);
    Place(*joined, *right, BitsOfLine(*left));
    return joined;
}
