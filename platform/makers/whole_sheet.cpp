#include "platform/makers/whole_sheet.h"
#include "platform/makers/print_slope.h"

namespace platform {
namespace {

// How far its edges may lie from where they should
double ToleranceOn(const PageArea& page) { return std::min(page.width, page.height) / 50.0; }

// The offsets of its edges when it lies as crooked as the paper. It was fed in the middle, and its highest corner lies
// at the page's top.
std::array<double, 4> OffsetsOfWholeSheet(const PageArea& page, double slope) {
    const double angle = std::atan(slope), cosine = std::cos(angle), sine = std::abs(std::sin(angle));
    double width = page.width, height = page.height;
    if (page.isBox) { // whose borders its corners touch
        const double both = cosine * cosine - sine * sine;
        width = (page.width * cosine - page.height * sine) / both;
        height = (page.height * cosine - page.width * sine) / both;
    }
    const double x = page.x + page.width / 2.0, y = page.y + (height * cosine + width * sine) / 2;
    const double across = x + slope * y, down = y - slope * x;
    return {across - width / cosine / 2, across + width / cosine / 2, down - height / cosine / 2,
            down + height / cosine / 2};
}

// Between the paper's edge and where it would end as a whole sheet
bool ShowsPrintBeyond(const Raster& image, const Rectangle& paper, EdgeName name, double end) {
    constexpr int Specks = 1000; // one pixel among so many is none
    const Edge& edge = paper.outline[name];
    int print = 0, seen = 0;
    for (const EdgePoint& point : edge.points) {
        const double lean = edge.turn * paper.slope * point.along;
        const double start = paper.offsets[name] + edge.outward * EdgeSpread;
        for (double offset = start; edge.outward * (end - offset) > 0; offset += edge.outward) {
            const int across = int(offset + lean);
            if (across < 0 || across >= SizeAcross(image, name)) continue;
            print += LightnessAt(image, name, int(point.along), across) >= Raster::DarkestPrint;
            ++seen;
        }
    }
    return Specks * print > seen;
}

// A sheet as long as its page but narrower lies between two bands of ground. A sheet with dark bands shows print on
// them, or is taken for one when they are narrow.
bool HasDarkSides(const Raster& image, const Rectangle& paper, const std::array<double, 4>& whole) {
    constexpr double NarrowBands = 1.0 / 3; // of the sheet's width, both together
    return paper.Length(Top) > (1 - NarrowBands) * (whole[Right] - whole[Left]) ||
           ShowsPrintBeyond(image, paper, Left, whole[Left]) || ShowsPrintBeyond(image, paper, Right, whole[Right]);
}

} // namespace

std::optional<WholeSheet> FindWholeSheet(const Raster& image, PageArea page, const Rectangle& paper) {
    if (page.isBox && image.depth != 1) return {}; // few colours are as dark as the ground of such pictures
    const double tolerance = ToleranceOn(page);
    std::array<double, 4> whole = OffsetsOfWholeSheet(page, paper.slope);
    const auto isThere = [&](EdgeName name) { return std::abs(paper.offsets[name] - whole[name]) <= tolerance; };

    // Paper as large as the page hides nothing, wherever it lies.
    const double longer = paper.Length(Left) - (whole[Bottom] - whole[Top]);
    const double wider = paper.Length(Top) - (whole[Right] - whole[Left]);
    if (!page.isBox && paper.IsClear() && std::abs(longer) <= tolerance && std::abs(wider) <= tolerance)
        return WholeSheet{page, {true, true, true, true}};

    // A shorter sheet has ground below it, which looks like a black foot.
    const bool isShorter = !page.isBox && !isThere(Bottom) && !ShowsPrintBeyond(image, paper, Bottom, whole[Bottom]);
    if (isShorter) {
        page.height = int(std::lround((paper.offsets[Bottom] - whole[Top]) * std::cos(std::atan(paper.slope))));
        whole = OffsetsOfWholeSheet(page, paper.slope);
    }
    // A smaller sheet would lie in the middle of its page, and not at a side. But the box around a sheet may be a
    // picture that has ground of its own.
    const int sides = isThere(Left) + isThere(Right), ends = isThere(Top) + (isThere(Bottom) && !isShorter);
    const bool isWhole = sides == 2 || (!page.isBox && sides > 0 && ends > 0) ||
                         (ends == 2 && (page.isBox || HasDarkSides(image, paper, whole)));
    if (!isWhole) return {};
    return WholeSheet{page, {isThere(Left), isThere(Right), isThere(Top), isThere(Bottom)}};
}

// Print at a sheet's edges may be as dark as the ground. Then the edges that are seen tell where the others lie.
void GrowToSheet(const Raster& image, const WholeSheet& sheet, Rectangle& paper) {
    const auto isSeen = [&](EdgeName name) { return sheet.isThere[name] && paper.isClear[name]; };
    if (std::ranges::all_of(EdgeNames, isSeen)) return;

    Outline outline = paper.outline;
    for (const EdgeName name : EdgeNames)
        for (EdgePoint& point : outline[name].points) point.onBorder = !sheet.isThere[name];
    paper.slope = RefineSlope(outline, paper.slope); // the ends of dark print had bent it
    const std::array<double, 4> whole = OffsetsOfWholeSheet(sheet.page, paper.slope);
    for (const EdgeName name : EdgeNames) {
        if (isSeen(name)) {
            paper.offsets[name] = EdgeOffset(paper.outline[name], paper.slope);
            continue;
        }
        const bool isUpright = paper.slope == 0; // and copied as it lies, from within the image
        paper.offsets[name] = isUpright ? std::clamp(whole[name], 0.0, 1.0 * SizeAcross(image, name)) : whole[name];
        paper.darkPrint[name] = paper.offsets[name];
        paper.isClear[name] = false;
    }
}

// ---- A dark sheet

// A light field that is no paper. Paper begins at its page's top. In the box around a sheet it could only be a picture
// that has ground of its own, as wide on each side.
bool LiesOnDarkSheet(const Raster& image, const PageArea& page, const Rectangle& field) {
    constexpr double FewPixels = 8, LeastPaper = 2.0 / 3; // of the box
    if (image.depth != 1) return false;
    const double tolerance = std::max(ToleranceOn(page), FewPixels);
    if (!page.isBox) return !field.darkPrint[Top] && field.Reach(Top) - page.y > tolerance;
    // What fills most of it, with nothing light beside it, is paper on ground that is not as wide on each side.
    const auto showsPrintBeside = [&](EdgeName name) {
        const double border = field.outline[name].outward < 0 ? 0 : SizeAcross(image, name);
        return ShowsPrintBeyond(image, field, name, border);
    };
    const bool fillsMost = field.Length(Top) * field.Length(Left) > LeastPaper * page.width * page.height;
    if (fillsMost && std::ranges::none_of(EdgeNames, showsPrintBeside)) return false;
    std::array<double, 4> ground{};
    for (const EdgeName name : EdgeNames) ground[name] = GroundBefore(image, field, name);
    const auto [narrowest, widest] = std::ranges::minmax(ground);
    return widest - narrowest > tolerance;
}

// The sheet around light print or a light field. It is as dark as the ground, and taken to be as large as its page, but
// a narrow one lies higher in it. An upright one comes as it lies.
std::optional<Rectangle> DarkSheetAround(const Raster& image, const PageArea& page, Rectangle light) {
    const bool isField = std::ranges::count(light.isClear, true) >= 3;
    const double slopeOfField = isField && light.IsCrooked() ? light.slope : 0;
    const double slope = FindPrintSlope(image).value_or(slopeOfField); // print is more certain than a small light spot
    if (slope == 0) return {};
    light.slope = slope;
    light.offsets = OffsetsOfWholeSheet(page, slope);
    if (!page.isBox) {
        const double middle = page.x + page.width / 2.0;
        const double reach =
            std::max(middle - Outermost(light.outline[Left]), Outermost(light.outline[Right]) - middle);
        const double higher = std::abs(slope) * std::max(page.width / 2.0 - reach, 0.0);
        light.offsets[Top] -= higher;
        light.offsets[Bottom] -= higher;
    }
    for (const EdgeName name : EdgeNames) light.darkPrint[name] = light.offsets[name];
    light.isClear = {};
    light.isDark = true;
    return light;
}

} // namespace platform
