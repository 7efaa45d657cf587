// The rectangle that an outline of paper makes
#pragma once
#include "platform/makers/paper_outline.h"
#include <algorithm>
#include <cmath>

namespace platform {

inline std::array<EdgeName, 2> Neighbours(EdgeName name) {
    return IsUpright(name) ? std::array{Top, Bottom} : std::array{Left, Right};
}

struct Rectangle {
    Outline outline;
    double slope = 0;
    std::array<double, 4> offsets{};
    std::array<bool, 4> isClear{};                  // the edge is straight and sharp, or the image's border
    std::array<std::optional<double>, 4> darkPrint; // the offset up to which the paper goes on behind its outline
    int gaps = 0;                                   // between the lines across it that meet it
    bool isDark = false;                            // as dark as the ground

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

std::optional<Rectangle> FindRectangle(const Raster& image, int lightestGround);
double GroundBefore(const Raster& image, const Rectangle& paper, EdgeName name); // pixels to the image's border

} // namespace platform
