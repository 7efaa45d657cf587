// Which outline is the paper's: the ground may be lighter than usual, and print as dark as the ground.
#include "platform/makers/paper_edges.h"
#include "platform/makers/dark_print.h"
#include "platform/makers/whole_sheet.h"
#include <algorithm>
#include <cmath>

namespace platform {
namespace {

// How far one of its sides at most lies outside the other's
double StandsOut(const Rectangle& paper, const Rectangle& other) {
    double farthest = 0;
    for (const EdgeName name : EdgeNames)
        farthest = std::max(farthest, paper.outline[name].outward * (paper.Reach(name) - other.Reach(name)));
    return farthest;
}

// Ground is as upright as the image, so of two outlines the crooked one is paper. Two that lie alike may be paper on
// grey ground or a light picture on dark paper: the larger one is taken, for ground can be cut off later.
bool IsRather(const Rectangle& other, const Rectangle& paper) {
    constexpr double WidestShadow = 0.01; // of the paper's width
    if (!other.IsClear()) return false;
    if (other.IsCrooked() != paper.IsCrooked() && !paper.IsPrint()) return other.IsCrooked();
    const double shadow = std::max(WidestShadow * paper.Length(Top), EdgeSpread);
    return paper.IsClear() ? StandsOut(other, paper) > shadow : StandsOut(paper, other) <= shadow;
}

// The lightest that the ground may be, by what the image's border shows of it. There may be little, between dark print.
int LightestGround(const Raster& image) {
    constexpr int Unevenness = 16, PointsPerGround = 8; // at least one in so many shows it
    std::vector<int> levels;
    const int gap = ProbeGap(image);
    for (const EdgeName name : EdgeNames)
        for (int along = gap / 2; along < SizeAcross(image, Neighbours(name)[0]); along += gap) {
            const int border = name == Left || name == Top ? 0 : SizeAcross(image, name) - 1;
            if (const int level = ToneAt(image, name, along, border); level <= Raster::GreyGround)
                levels.push_back(level);
        }
    if (levels.empty()) return Raster::BlackGround;
    const auto dark = levels.begin() + std::ssize(levels) / PointsPerGround;
    std::ranges::nth_element(levels, dark);
    return std::max(*dark + Unevenness, Raster::BlackGround);
}

std::optional<Rectangle> ChooseRectangle(const Raster& image, const std::optional<PageArea>& page) {
    if (image.width <= 0 || image.height <= 0) return {};
    std::optional<Rectangle> paper = FindRectangle(image, Raster::UsualGround);
    if (paper) LookForDarkPrint(image, *paper);
    const auto consider = [&](int lightestGround) {
        std::optional<Rectangle> other = FindRectangle(image, lightestGround);
        if (!other || (paper && !IsRather(*other, *paper))) return;
        paper = std::move(other);
        LookForDarkPrint(image, *paper);
    };
    const int lightestGround = LightestGround(image);
    if (lightestGround > Raster::UsualGround) consider(Raster::GreyGround);
    consider(lightestGround);
    const bool isSure = paper && paper->IsCrooked() && !paper->IsPrint();
    if (!isSure && lightestGround > Raster::BlackGround)
        consider(Raster::BlackGround); // what else is dark may be the sheet
    if (!paper) return {};
    if (const auto sheet = page ? FindWholeSheet(image, *page, *paper) : std::nullopt) {
        GrowToSheet(image, *sheet, *paper);
        return paper;
    }
    if (!paper->IsPrint() && !(page && LiesOnDarkSheet(image, *page, *paper))) {
        WidenOverDarkPrint(image, page, *paper);
        if (!IsLightPrint(image, *paper)) return paper;
    }
    return page ? DarkSheetAround(image, *page, std::move(*paper)) : std::nullopt;
}

// A crooked edge runs in stairs through pixels that show ground too. On the upright page they would be a saw along its
// edge, so it begins and ends some whole lines further in. The stairs are even, and their outer half tells their depth:
// the inner half may be mixed with dark print.
void CutStairs(Rectangle& paper) {
    for (const EdgeName name : EdgeNames) {
        const Edge& edge = paper.outline[name];
        std::vector<double> depths;
        for (const EdgePoint& point : edge.points) {
            const double depth = edge.outward * (paper.offsets[name] - edge.Offset(point, paper.slope));
            if (!point.onBorder && std::abs(depth) <= EdgeSpread) depths.push_back(depth);
        }
        if (!paper.isClear[name] || depths.empty()) continue;
        std::ranges::sort(depths);
        const double tenth = depths[depths.size() / 10], half = depths[depths.size() / 2];
        const double outerHalf = (half - tenth) * 5 / 4; // which is as deep as the inner one
        const double lines = std::max(std::ceil(half + outerHalf), 1.0);
        paper.offsets[name] -= edge.outward * lines * std::hypot(1, paper.slope);
    }
}

} // namespace

std::optional<PaperPlace> FindPaper(const Raster& image, const std::optional<PageArea>& page) {
    std::optional<Rectangle> found = ChooseRectangle(image, page);
    if (!found) return {};
    if (found->slope != 0) CutStairs(*found);
    const double angle = std::atan(found->slope), cosine = std::cos(angle), sine = std::sin(angle);
    const double left = cosine * found->offsets[Left], top = cosine * found->offsets[Top];
    const PaperPlace paper{angle,
                           left * cosine - top * sine,
                           left * sine + top * cosine,
                           int(std::lround(cosine * found->Length(Top))),
                           int(std::lround(cosine * found->Length(Left))),
                           found->isDark};
    if (paper.width <= 0 || paper.height <= 0) return {};
    return paper;
}

std::optional<PaperBox> FindPaperBox(const Raster& image, const std::optional<PageArea>& page) {
    const std::optional<Rectangle> paper = ChooseRectangle(image, page);
    if (!paper) return {};
    const auto edge = [&](EdgeName name) {
        const double reach = paper->HasDarkPrint() ? std::round(paper->Reach(name)) : Outermost(paper->outline[name]);
        return std::clamp(int(reach), 0, SizeAcross(image, name));
    };
    const auto slanted = [&](EdgeName name) {
        return float(paper->HasDarkPrint() ? paper->offsets[name] : Outermost(paper->outline[name], paper->slope));
    };
    const auto endsClearly = [&](EdgeName name) {
        return paper->isClear[name] && std::abs(slanted(name) - paper->offsets[name]) <= paper->Tolerance(name);
    };
    const int left = edge(Left), top = edge(Top);
    if (edge(Right) <= left || edge(Bottom) <= top) return {};
    return PaperBox{left,
                    top,
                    edge(Right) - left,
                    edge(Bottom) - top,
                    {float(paper->slope), slanted(Left), slanted(Right), slanted(Top), slanted(Bottom)},
                    endsClearly(Left),
                    endsClearly(Right),
                    endsClearly(Top)};
}

} // namespace platform
