// A page of 300 dpi from the scanner to the host, one of a stack, against a copy of its bytes
#include "bench/bench.h"
#include "bench/page_scan.h"
#include "platform/scanner/sheet_image.h"
#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>

namespace {
constexpr int Width = 2480, Length = 3507, StackSize = 20;

double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

bench::PageScan ScanOfA4(int samples, int pages = 1) {
    return {{{"SamplesPerPixel", std::to_string(samples)},
             {"BitsPerSample", "8"},
             {"XResolution", "300"},
             {"PageSize", "A4"},
             {"ScanAhead", pages > 1 ? "1" : "0"},
             {"ScanAheadMaxPages", std::to_string(pages)}},
            size_t(Width) * Length * samples};
}

// What the driver adds to the time that the scanner takes for its picture: for a further page of a stack, as the start
// of a scan costs the same whatever follows. It is taken of each round, since the machine's speed changes from one to
// the next; the middle one counts.
double GetRatio(int samples) {
    const platform::Window window{.area = {0, 0, 9920, 14028}, .bitsPerPixel = 8 * samples, .colour = samples == 3};
    bench::PageScan scan = ScanOfA4(samples, StackSize);
    std::vector<unsigned char> target(scan.page.size());
    std::array<double, 31> ratios;
    for (double& ratio : ratios) {
        const double start = Now();
        scan.ReadStack(StackSize);
        const double scanned = Now();
        platform::SheetImage(platform::Sheet(), platform::Side::Front, window, window.area)
            .Read(scan.page.data(), scan.page.size());
        const double drawn = Now();
        std::memcpy(target.data(), scan.page.data(), scan.page.size());
        ratio = ((scanned - start) / StackSize - (drawn - scanned)) / (Now() - drawn);
    }
    std::ranges::nth_element(ratios, ratios.begin() + ratios.size() / 2);
    return ratios[ratios.size() / 2];
}

[[maybe_unused]] const bool registered[] = {
    bench::Add("driver.page.grey", 4, [] { return GetRatio(1); }),
    bench::Add("driver.page.colour", 4, [] { return GetRatio(3); }),
    bench::Add("driver.page.memory", 3, [] { return ScanOfA4(3).GetPeakPages(); })};
} // namespace
