// The search for the text's direction on a page full of dots, against a page of a quarter of its size
#include "bench/bench.h"
#include "driver/FilterProcess/libraries/direction_detect.h"
#include "KorClassLib/image_info.h"

namespace {
ImagePtr DottedPage(int width, int length) {
    auto page = std::make_unique<CImageInfo>(CImageInfo::Aligned(width, length, 1, 1, 0));
    for (int y = 0; y < length; ++y)
        for (int x = 0; x < page->Sync(); ++x) page->GetPixelAddress(0, y)[x] = y % 12 < 8 ? 0xFC : 0;
    return page;
}

double GetRatio() {
    const ImagePtr page = DottedPage(2480, 3508), quarter = DottedPage(1240, 1754);
    const CDirectionDetect detector;
    int degrees = 0;
    return bench::Ratio([&] { detector.Recognize(*page->GetHeader(), degrees); },
                        [&] { detector.Recognize(*quarter->GetHeader(), degrees); });
}

[[maybe_unused]] const bool registered = bench::Add("direction.dots", 6, GetRatio);
} // namespace
