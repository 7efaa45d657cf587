// The loops of an image over an A4 page of 300 dpi, against a copy of the same bytes
#include "bench/bench.h"
#include "KorClassLib/image_info.h"
#include <algorithm>
#include <cstring>

namespace {

struct Loop {
    const char* name;
    void (*run)(CImageInfo& page, const CImageInfo& other);
};
constexpr Loop loops[] = {
    {"invert", [](CImageInfo& page, const CImageInfo&) { page.Invert(); }},
    {"mirror", [](CImageInfo& page, const CImageInfo&) { page.Mirror(); }},
    {"flip", [](CImageInfo& page, const CImageInfo&) { page.FlipVertical(); }},
    {"fill", [](CImageInfo& page, const CImageInfo&) { page.FillRect(page.GetArea(), 1, 2, 3); }},
    {"compare", [](CImageInfo& page, const CImageInfo& other) { CImageInfo::IsSameImage(page, other); }},
    {"paste", [](CImageInfo& page, const CImageInfo& other) { page.Paste(other, 0, 0); }},
    {"align", [](CImageInfo& page, const CImageInfo&) { page.AlignLines(page.Sync() % 64 ? 64 : 4); }},
    {"cut",
     [](CImageInfo& page, const CImageInfo&) {
         page.DeleteLines(0, 1);
         page.SetHeight(page.GetHeight() + 1);
     }},
    {"mean", [](CImageInfo& page, const CImageInfo&) { page.GetMean(page.GetArea()); }},
};

double Measure(const Loop& loop, int samples, int order) {
    CImageInfo page = CImageInfo::Aligned(2480, 3508, 8, samples, order);
    std::memset(page.GetBuffer(), 0x5A, page.GetSize());
    const ImagePtr other = page.Clone(), from = page.Clone(), to = page.Clone();
    return bench::Ratio([&] { loop.run(page, *other); },
                        [&] { std::memcpy(to->GetBuffer(), from->GetBuffer(), from->GetSize()); });
}

[[maybe_unused]] const bool registered = [] {
    for (const Loop& loop : loops) // the slowest of grey, colour by planes and colour by pixels
        bench::Add(std::string("image.") + loop.name, 2, [&] {
            return std::max({Measure(loop, 1, 0), Measure(loop, 3, 1), Measure(loop, 3, 0)});
        });
    return true;
}();

} // namespace
