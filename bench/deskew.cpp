// A crooked A4 sheet from the scanner to the host, against Leptonica's turn of such a page alone
#include "bench/bench.h"
#include "bench/page_scan.h"
#include "platform/makers/leptonica.h"
#include "platform/scanner/sheet_image.h"
#include "tests/driver/filters/crooked_paper.h"
#include <algorithm>
#include <array>
#include <ctime>

namespace {
constexpr double Degrees = 5;

// Of all threads, so that neither their overlap nor a busy machine changes the figure
double ProcessorTime(auto work) {
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start);
}

bench::PageScan::Settings Deskewed(int samples, int dpi, const char* size) {
    return {{"SamplesPerPixel", std::to_string(samples)},
            {"BitsPerSample", "8"},
            {"XResolution", std::to_string(dpi)},
            {"PageSize", size},
            {"Deskew", "1"}};
}

// The time that the scanner takes for its picture does not count. The middle one of several rounds does.
double GetRatio(int samples) {
    constexpr int Dpi = 300, Width = 2480, Length = 3507, Margin = platform::UnitsFromMillimetres(10);
    const CrookedPaper paper{.width = 210, .length = 297, .degrees = Degrees};
    const platform::Sheet sheet = CrookedSheet(paper, Dpi);
    bench::PageScan scan(Deskewed(samples, Dpi, "A4"), size_t(Width) * Length * samples, sheet);

    const int width = Width * platform::UnitsPerInch / Dpi + 2 * Margin,
              length = Length * platform::UnitsPerInch / Dpi + 2 * Margin;
    const platform::Window window{.area = {(platform::FieldWidth - width) / 2, -Margin, width, length},
                                  .bitsPerPixel = 8 * samples,
                                  .colour = samples == 3};
    std::vector<unsigned char> block(0x100000); // as much as the driver reads at a time
    const auto draw = [&] {
        platform::SheetImage image(sheet, platform::Side::Front, window, window.area);
        while (image.Read(block.data(), block.size()) == block.size()) {
        }
    };

    const platform::PixPtr page(pixCreate(Width, Length, samples == 3 ? 32 : 8));
    pixSetAll(page.get());
    const auto turn = [&] {
        platform::PixPtr(pixRotate(page.get(), float(paper.Radians()), L_ROTATE_AREA_MAP, L_BRING_IN_BLACK, 0, 0));
    };

    std::array<double, 11> ratios;
    for (double& ratio : ratios)
        ratio = (ProcessorTime([&] { scan.ReadPage(); }) - ProcessorTime(draw)) / ProcessorTime(turn);
    std::ranges::nth_element(ratios, ratios.begin() + ratios.size() / 2);
    return ratios[ratios.size() / 2];
}

double GetPeakPagesOfA3() {
    constexpr size_t Width = 7015, Length = 9921;
    const platform::Sheet sheet = CrookedSheet({.width = 280, .length = 410, .degrees = 2});
    return bench::PageScan(Deskewed(3, 600, "A3"), Width * Length * 3, sheet).GetPeakPages();
}

[[maybe_unused]] const bool registered[] = {bench::Add("deskew.page.grey", 0.6, [] { return GetRatio(1); }),
                                            bench::Add("deskew.page.colour", 0.3, [] { return GetRatio(3); }),
                                            bench::Add("deskew.page.memory", 2.5, GetPeakPagesOfA3)};
} // namespace
