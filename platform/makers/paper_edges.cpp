// Which outline is the paper's: the ground may be lighter than usual, and print as dark as the ground.
#include "platform/makers/paper_edges.h"
#include "platform/makers/paper_outline.h"
#include "platform/makers/print_slope.h"
#include <algorithm>
#include <cmath>

namespace platform {
namespace {

constexpr int BlackGround = 24, GreyGround = 104; // the lightest of each; the usual ground lies between them

std::array<EdgeName, 2> Neighbours(EdgeName name) {
    return IsUpright(name) ? std::array{Top, Bottom} : std::array{Left, Right};
}

// ---- The rectangle in an outline

struct Rectangle {
    Outline outline;
    double slope = 0;
    std::array<double, 4> offsets{};
    std::array<bool, 4> isClear{};                  // the edge is straight and sharp, or the image's border
    std::array<std::optional<double>, 4> darkPrint; // the offset up to which the paper goes on behind its outline
    int gaps = 0;                                   // between the lines across it that meet it

    // Light print on a dark sheet, which shows between its lines and letters
    bool IsPrint() const { return gaps > 3 || std::ranges::count(isClear, true) == 0; }
    bool IsCrooked() const { return std::abs(slope) * std::max(Length(Left), Length(Top)) > EdgeSpread; }
    bool IsClear() const { return std::ranges::count(isClear, false) == 0; }
    bool HasDarkPrint() const { return darkPrint != decltype(darkPrint){}; }
    double Length(EdgeName name) const { return offsets[Neighbours(name)[1]] - offsets[Neighbours(name)[0]]; }
    // The x of an upright edge's outer corner, the y of another's
    double Reach(EdgeName name) const {
        const Edge& edge = outline[name];
        const auto corner = [&](EdgeName neighbour) {
            return edge.outward * (offsets[name] + edge.turn * slope * offsets[neighbour]) / (1 + slope * slope);
        };
        return edge.outward * std::max(corner(Neighbours(name)[0]), corner(Neighbours(name)[1]));
    }
    double Tolerance(EdgeName name) const { return EdgeSpread + SlopeSpread * Length(name); }
};

// Do the points of an outline show half of this edge of the rectangle?
bool Shows(const Outline& outline, const Rectangle& paper, EdgeName name, int gap) {
    const Edge& edge = outline[name];
    const auto count = std::ranges::count_if(edge.points, [&](const EdgePoint& point) {
        const double distance = std::abs(edge.Offset(point, paper.slope) - paper.offsets[name]);
        return point.onBorder || (point.isSharp && distance <= paper.Tolerance(name));
    });
    return 2.0 * double(count) * gap >= paper.Length(name);
}

std::optional<Rectangle> FindRectangle(const Raster& image, int lightestGround) {
    std::optional<Outline> outline = FindOutline(image, lightestGround);
    if (!outline) return {};
    Rectangle paper{std::move(*outline)};
    paper.slope = FindSlope(paper.outline);
    for (const EdgeName name : EdgeNames) paper.offsets[name] = EdgeOffset(paper.outline[name], paper.slope);
    for (const EdgeName name : EdgeNames) {
        paper.isClear[name] = Shows(paper.outline, paper, name, ProbeGap(image));
        // What sticks out of a torn edge is paper too.
        if (!paper.isClear[name]) paper.offsets[name] = Outermost(paper.outline[name], paper.slope);
    }
    for (const EdgeName name : {Left, Top}) {
        const std::vector<EdgePoint>& points = paper.outline[name].points;
        for (size_t i = 1; i < points.size(); ++i)
            paper.gaps += points[i].along - points[i - 1].along > ProbeGap(image);
    }
    return paper;
}

// ---- Light print on a dark band along an edge

struct Strokes {
    int count = 0, pixels = 0;
};

// On a line parallel to the edge. What is light only on that line, and not a step further in, is noise.
Strokes CountStrokes(const Raster& image, const Rectangle& paper, EdgeName name, double offset, int step) {
    const Edge& edge = paper.outline[name];
    const int size = SizeAcross(image, name);
    const auto isLight = [&](int along, int across) {
        if (across < 0 || across >= size) return false;
        return LightnessAt(image, name, along, across) >= Raster::DarkestPrint;
    };
    Strokes strokes;
    bool wasStroke = false;
    for (int along = int(edge.points.front().along), end = int(edge.points.back().along); along < end; ++along) {
        const int across = int(offset + edge.turn * paper.slope * along);
        const bool isStroke = isLight(along, across) && isLight(along, across - edge.outward) &&
                              isLight(along, across - edge.outward * step);
        strokes.pixels += isStroke;
        strokes.count += isStroke && !wasStroke;
        wasStroke = isStroke;
    }
    return strokes;
}

// Pixels between the edge's outer corner and the image's border
double GroundBefore(const Raster& image, const Rectangle& paper, EdgeName name) {
    const int size = SizeAcross(image, name);
    return std::max(paper.outline[name].outward < 0 ? paper.Reach(name) : size - paper.Reach(name), 0.0);
}

// The offset of the outermost print. It has many strokes on several lines, unlike dust and streaks on the ground, and
// darkness parts it from the light paper, unlike the teeth of a torn edge.
std::optional<double> FindPrintBeyond(const Raster& image, const Rectangle& paper, EdgeName name) {
    constexpr int FewestStrokes = 8, FewestLines = 3;
    const Edge& edge = paper.outline[name];
    const int step = std::max(ProbeGap(image) / 4, 1);
    const double border = paper.offsets[name] + edge.outward * GroundBefore(image, paper, name);
    std::optional<double> print;
    bool isParted = false;
    int lines = 0;
    for (double offset = OffsetOfShare(edge, paper.slope, 0.75); edge.outward * (border - offset) > 0;
         offset += edge.outward * step) {
        const Strokes strokes = CountStrokes(image, paper, name, offset, step);
        isParted |= strokes.count < FewestStrokes / 2 && strokes.pixels < paper.Length(name) / 50;
        lines = isParted && strokes.count >= FewestStrokes ? lines + 1 : 0;
        if (lines >= FewestLines || (print && strokes.count > 0)) print = offset; // the last may be a single letter
    }
    return print;
}

// In black and white, a dark picture at a sheet's end shows only as a ragged edge between two sides without ground.
bool EndsInDarkPicture(const Raster& image, const Rectangle& paper, EdgeName name) {
    const auto hasGround = [&](EdgeName side) { return GroundBefore(image, paper, side) > 0; };
    return image.depth == 1 && !paper.isClear[name] && std::ranges::none_of(Neighbours(name), hasGround) &&
           4 * GroundBefore(image, paper, name) < paper.Length(Neighbours(name)[0]);
}

void LookForDarkPrint(const Raster& image, Rectangle& paper) {
    for (const EdgeName name : EdgeNames) {
        std::optional<double>& print = paper.darkPrint[name];
        print = FindPrintBeyond(image, paper, name);
        if (!print && EndsInDarkPicture(image, paper, name)) print = paper.offsets[name];
        if (print) paper.isClear[name] = false;
    }
}

// Nothing shows where dark print ends. The ground before it is taken to be as narrow as anywhere else, but for a small
// sheet, in the page's middle or, straightened, at its left: it begins at the page's top, unless its print leaves room
// for as much ground there, and ends close behind its print, with ground below it as long as the page leaves it.
void WidenOverDarkPrint(const Raster& image, const std::optional<PageArea>& page, Rectangle& paper) {
    const double beside = GroundBefore(image, paper, Left) + GroundBefore(image, paper, Right);
    const bool isSmall = !paper.darkPrint[Left] && !paper.darkPrint[Right] && 10 * beside > image.width;
    double narrowest = image.width + image.height;
    for (const EdgeName name : EdgeNames)
        if (!paper.darkPrint[name]) narrowest = std::min(narrowest, GroundBefore(image, paper, name));
    for (const EdgeName name : EdgeNames) {
        const std::optional<double> print = paper.darkPrint[name];
        if (!print) continue;
        const int outward = paper.outline[name].outward;
        const double ground = GroundBefore(image, paper, name);
        const double margin = std::floor(paper.Length(name) / 20);
        const double pastPrint = outward * (*print - paper.offsets[name]) + margin;
        double hidden = std::max(ground - narrowest, pastPrint);
        if (isSmall && name == Top && (page || pastPrint > ground - narrowest)) hidden = ground - (page ? page->y : 0);
        if (isSmall && name == Bottom) hidden = pastPrint;
        paper.offsets[name] += outward * std::clamp(hidden, 0.0, ground);
    }
}

// ---- A sheet as large as its page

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

// In black and white a dark tone is a pattern of dots, which shows no exact edge.
bool IsExact(const Raster& image, const Rectangle& paper, EdgeName name, const EdgePoint& point) {
    constexpr int Inward = 8, DarkestPaper = 192;
    if (image.depth != 1) return true;
    const int across = int(point.across) - paper.outline[name].outward * Inward;
    return ToneAt(image, name, int(point.along), std::clamp(across, 0, SizeAcross(image, name) - 1)) >= DarkestPaper;
}

// A sheet as long as its page but narrower lies between two bands of ground. A sheet with dark bands shows print on
// them, or is taken for one when they are narrow.
bool HasDarkSides(const Raster& image, const Rectangle& paper, const std::array<double, 4>& whole) {
    return 3 * paper.Length(Top) > 2 * (whole[Right] - whole[Left]) ||
           ShowsPrintBeyond(image, paper, Left, whole[Left]) || ShowsPrintBeyond(image, paper, Right, whole[Right]);
}

// Print at a sheet's edges may be as dark as the ground. Then the edges that are seen tell where the others lie.
bool GrowToPage(const Raster& image, PageArea page, Rectangle& paper) {
    if (page.isBox && image.depth != 1) return false; // few colours are as dark as the ground of such pictures
    const double tolerance = std::min(page.width, page.height) / 50.0;
    std::array<double, 4> whole = OffsetsOfWholeSheet(page, paper.slope);
    const auto isThere = [&](EdgeName name) { return std::abs(paper.offsets[name] - whole[name]) <= tolerance; };

    // A shorter sheet has ground below it, which looks like a black foot.
    const bool isShorter = !page.isBox && !isThere(Bottom) && !ShowsPrintBeyond(image, paper, Bottom, whole[Bottom]);
    if (isShorter) {
        page.height = int(std::lround((paper.offsets[Bottom] - whole[Top]) * std::cos(std::atan(paper.slope))));
        whole = OffsetsOfWholeSheet(page, paper.slope);
    }
    // A smaller sheet would lie in the middle of its page, and not at a side. But the box around a sheet may be a
    // picture that has ground of its own.
    const bool isAtSide = isThere(Left) || isThere(Right), isAcross = isThere(Left) && isThere(Right);
    const bool isAtEnd = isThere(Top) || (isThere(Bottom) && !isShorter);
    const bool isAlong = isThere(Top) && isThere(Bottom) && !isShorter;
    const bool isWhole =
        isAcross || (page.isBox ? isAlong : isAtSide && isAtEnd) || (isAlong && HasDarkSides(image, paper, whole));
    if (!isWhole) return false;

    std::array<bool, 4> isSeen{};
    Outline exact = paper.outline;
    for (const EdgeName name : EdgeNames) {
        for (EdgePoint& point : exact[name].points)
            point.onBorder = !isThere(name) || !IsExact(image, paper, name, point);
        const auto blurred = std::ranges::count(exact[name].points, true, &EdgePoint::onBorder);
        const bool isExact = 2 * blurred < std::ssize(exact[name].points);
        // Around crooked paper the page's edges are no more exact than those of a dark tone.
        isSeen[name] = isThere(name) && paper.isClear[name] && (isExact || paper.slope != 0);
    }
    if (std::ranges::count(isSeen, false) == 0) return true;

    paper.slope = RefineSlope(exact, paper.slope); // the ends of dark print had bent it
    whole = OffsetsOfWholeSheet(page, paper.slope);
    for (const EdgeName name : EdgeNames) {
        if (isSeen[name]) {
            paper.offsets[name] = EdgeOffset(paper.outline[name], paper.slope);
            continue;
        }
        const bool isUpright = paper.slope == 0; // and copied as it lies, from within the image
        paper.offsets[name] = isUpright ? std::clamp(whole[name], 0.0, 1.0 * SizeAcross(image, name)) : whole[name];
        paper.darkPrint[name] = paper.offsets[name];
        paper.isClear[name] = false;
    }
    return true;
}

// ---- A dark sheet

// A light field that is no paper. Paper begins at its page's top. In the box around a sheet it could only be a picture
// that has ground of its own, as wide on each side.
bool LiesOnDarkSheet(const Raster& image, const PageArea& page, const Rectangle& field) {
    constexpr double FewPixels = 8;
    if (image.depth != 1) return false;
    const double tolerance = std::max(std::min(page.width, page.height) / 50.0, FewPixels);
    if (!page.isBox) return !field.darkPrint[Top] && field.Reach(Top) - page.y > tolerance;
    std::array<double, 4> ground{};
    for (const EdgeName name : EdgeNames) ground[name] = GroundBefore(image, field, name);
    const auto [narrowest, widest] = std::ranges::minmax(ground);
    return widest - narrowest > tolerance;
}

// The sheet around light print or a light field. It is as dark as the ground, and taken to be as large as its page, but
// a narrow one lies higher in it. An upright one comes as it lies.
std::optional<Rectangle> DarkSheetAround(const Raster& image, const PageArea& page, Rectangle light) {
    const double slope = FindPrintSlope(image); // more certain than the edges of a small light spot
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
    return light;
}

// ---- The choice

// In black and white a dark sheet is as black as the ground, and a few lines of light print may pass for a sheet. But
// letters cover little of it, and less than the dots of any tone.
bool IsLightPrint(const Raster& image, const Rectangle& paper) {
    constexpr int Probes = 64; // on each line, and lines
    constexpr double MostPrint = 0.11;
    if (image.depth != 1) return false;
    int light = 0, seen = 0;
    for (int line = 0; line < Probes; ++line)
        for (int column = 0; column < Probes; ++column) {
            const double across = paper.offsets[Left] + (column + 0.5) / Probes * paper.Length(Top);
            const double down = paper.offsets[Top] + (line + 0.5) / Probes * paper.Length(Left);
            const double squares = 1 + paper.slope * paper.slope;
            const int x = int((across - paper.slope * down) / squares),
                      y = int((down + paper.slope * across) / squares);
            if (x < 0 || x >= image.width || y < 0 || y >= image.height) continue;
            light += image.Lightness(x, y) != 0;
            ++seen;
        }
    return light < MostPrint * seen;
}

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
    if (!other.IsClear()) return false;
    if (other.IsCrooked() != paper.IsCrooked() && !paper.IsPrint()) return other.IsCrooked();
    const double widestShadow = std::max(paper.Length(Top) / 100, EdgeSpread);
    return paper.IsClear() ? StandsOut(other, paper) > widestShadow : StandsOut(paper, other) <= widestShadow;
}

// The lightest that the ground may be, by what the image's border shows of it. There may be little, between dark print.
int LightestGround(const Raster& image) {
    constexpr int Unevenness = 16;
    std::vector<int> levels;
    const int gap = ProbeGap(image);
    for (const EdgeName name : EdgeNames)
        for (int along = gap / 2; along < SizeAcross(image, Neighbours(name)[0]); along += gap) {
            const int border = name == Left || name == Top ? 0 : SizeAcross(image, name) - 1;
            if (const int level = ToneAt(image, name, along, border); level <= GreyGround) levels.push_back(level);
        }
    if (levels.empty()) return BlackGround;
    const auto dark = levels.begin() + std::ssize(levels) / 8;
    std::ranges::nth_element(levels, dark);
    return std::max(*dark + Unevenness, BlackGround);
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
    if (lightestGround > Raster::UsualGround) consider(GreyGround);
    consider(lightestGround);
    const bool isSure = paper && paper->IsCrooked() && !paper->IsPrint();
    if (!isSure && lightestGround > BlackGround) consider(BlackGround); // what else is dark may be the sheet
    if (paper && page && GrowToPage(image, *page, *paper)) return paper;
    if (!paper) return {};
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
        const double lines = std::max(std::ceil(half + (half - tenth) * 5 / 4), 1.0);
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
    const PaperPlace paper{angle, left * cosine - top * sine, left * sine + top * cosine,
                           int(std::lround(cosine * found->Length(Top))),
                           int(std::lround(cosine * found->Length(Left)))};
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
                    endsClearly(Right)};
}

} // namespace platform
