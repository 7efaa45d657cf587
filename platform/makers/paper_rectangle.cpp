#include "platform/makers/paper_rectangle.h"

namespace platform {

// Do the points of an outline show half of this edge of the rectangle?
static bool Shows(const Outline& outline, const Rectangle& paper, EdgeName name, int gap) {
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

// From the edge's outer corner
double GroundBefore(const Raster& image, const Rectangle& paper, EdgeName name) {
    const int size = SizeAcross(image, name);
    return std::max(paper.outline[name].outward < 0 ? paper.Reach(name) : size - paper.Reach(name), 0.0);
}

} // namespace platform
