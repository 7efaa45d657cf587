#include "platform/makers/korip_page_tests.h"
#include "platform/library_table.h"
#include <algorithm>
#include <array>
#include <bit>
#include <limits>
#include <span>
#include <string_view>

namespace korip {

namespace {
const unsigned char* Line(const IMAGEINFO& image, int y) { return image.lpBuffer + ptrdiff_t(y) * image.lSync; }

// ---- Blank pages ----

long long CountSetBits(const unsigned char* line, int bits) {
    long long count = 0;
    for (int i = 0; i < bits / 8; ++i) count += std::popcount(line[i]);
    return bits % 8 ? count + std::popcount(unsigned(line[bits / 8]) >> (8 - bits % 8)) : count;
}

// Of colour by its brightness, as the eye sees it: coloured paper is dark in one colour, coloured print light in
// another.
long long CountDarkPixels(const IMAGEINFO& image, int y, int slice) {
    const bool hasPlanes = image.lRGBOrder == 1;
    const unsigned char* const line = Line(image, hasPlanes ? y * image.lSpp : y);
    if (image.lSpp == 1) return std::count_if(line, line + image.lWidth, [=](int grey) { return grey < slice; });
    const ptrdiff_t nextColour = hasPlanes ? image.lSync : 1, nextPixel = hasPlanes ? 1 : image.lSpp;
    int dark = 0;
    for (int x = 0; x < image.lWidth; ++x) {
        const unsigned char* const pixel = line + x * nextPixel;
        dark += 77 * pixel[0] + 150 * pixel[nextColour] + 29 * pixel[2 * nextColour] < 256 * slice;
    }
    return dark;
}

int IsBlank(const IMAGEINFO* image, const BlankPageRecord* record) {
    const bool isBiLevel = image->lBps == 1 && image->lSpp == 1;
    if (!isBiLevel && (image->lBps != 8 || (image->lSpp != 1 && image->lSpp != 3))) return 0;
    long long marked = 0;
    for (int y = 0; y < image->lHeight; ++y)
        marked += isBiLevel ? CountSetBits(Line(*image, y), image->lWidth) : CountDarkPixels(*image, y, record->slice);
    const long long all = 1LL * image->lHeight * image->lWidth, black = record->invert ? marked : all - marked;
    return black * record->denominator <= all * record->limit;
}

// ---- Patch codes: four bars, wide or narrow, with narrow gaps ----

constexpr std::string_view PatchBars[] = {"WWnn", "WnnW", "WnWn", "nWWn", "nWnW", "nnWW"};
constexpr size_t RunsOfPatch = 9; // with the white before and behind it

// By most of five pixels along the bars, so that the specks of a photocopy do not break them
bool IsBar(const IMAGEINFO& image, bool liesAcross, int along, int across) {
    constexpr int Reach = 2;
    int black = 0;
    for (int at = along - Reach; at <= along + Reach; ++at) {
        const int inside = std::clamp(at, 0, (liesAcross ? image.lWidth : image.lHeight) - 1);
        const int x = liesAcross ? inside : across, y = liesAcross ? across : inside;
        black += Line(image, y)[x / 8] >> (7 - x % 8) & 1;
    }
    return black > Reach;
}

// The lengths in inches of the white and black runs across the band, from the edge inward. The first is white,
// and has no length: the image may begin close before the bars.
std::vector<double> Probe(const IMAGEINFO& image, const RECT& band, int edge, int along) {
    const bool goesDown = edge == TopEdge || edge == BottomEdge, forward = edge == TopEdge || edge == LeftEdge;
    const int first = goesDown ? band.top : band.left, end = goesDown ? band.bottom : band.right;
    const double pixel = 1.0 / (goesDown ? image.lYResolution : image.lXResolution);
    std::vector<double> runs{std::numeric_limits<double>::infinity()};
    for (int step = 0; step < end - first; ++step) {
        const bool isBlack = IsBar(image, goesDown, along, forward ? first + step : end - 1 - step);
        if (isBlack != (runs.size() % 2 == 0)) runs.push_back(0);
        runs.back() += pixel;
    }
    return runs;
}

int CodeOf(std::span<const double, RunsOfPatch> runs) {
    constexpr double Quiet = 0.13;
    const auto kind = [](double run) {
        return run >= 0.15 && run <= 0.26 ? 'W' : run >= 0.04 && run <= 0.125 ? 'n' : '?';
    };
    if (runs.front() <= Quiet || runs.back() <= Quiet) return 0;
    if (kind(runs[2]) != 'n' || kind(runs[4]) != 'n' || kind(runs[6]) != 'n') return 0;
    const auto found =
        std::ranges::find(PatchBars, std::string{kind(runs[1]), kind(runs[3]), kind(runs[5]), kind(runs[7])});
    return found == std::end(PatchBars) ? 0 : int(found - PatchBars) + 1;
}

// Print has a patch's pattern here and there, but not along an inch.
int FindPatch(const IMAGEINFO* image, PatchRecord* record) {
    constexpr int ProbesPerInch = 10, MustAgree = 10;
    record->code = 0;
    if (image->lBps * image->lSpp != 1 || image->lXResolution <= 0 || image->lYResolution <= 0) return BadArgument;
    const RECT band{std::max(record->area.left, 0), std::max(record->area.top, 0),
                    std::min(record->area.right, image->lWidth), std::min(record->area.bottom, image->lHeight)};
    const bool liesAcross = record->edge == TopEdge || record->edge == BottomEdge;
    const int step = std::max((liesAcross ? image->lXResolution : image->lYResolution) / ProbesPerInch, 1);
    std::array<int, std::size(PatchBars) + 1> votes{};
    for (int along = liesAcross ? band.left : band.top; along < (liesAcross ? band.right : band.bottom);
         along += step) {
        const std::vector<double> runs = Probe(*image, band, record->edge, along);
        for (size_t white = 0; white + RunsOfPatch <= runs.size(); white += 2) {
            const int code = CodeOf(std::span(runs).subspan(white).first<RunsOfPatch>());
            if (code == 0 || !(record->allowed >> (code - 1) & 1) || ++votes[size_t(code)] < MustAgree) continue;
            record->code = code;
            return NoError;
        }
    }
    return NoError;
}

void SearchArea(int xResolution, int yResolution, int* depth, int* side, int* start) {
    *depth = 3 * yResolution;
    *side = xResolution / 2;
    *start = 0;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({FileName,
                               platform::SharedFiles,
                               {platform::Export(IsBlankPageEx2, IsBlank), platform::Export(DetectPatchCode, FindPatch),
                                platform::Export(GetPatchSearchArea, SearchArea)}});
} // namespace

} // namespace korip
