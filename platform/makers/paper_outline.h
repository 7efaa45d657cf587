// Where probes from an image's four borders meet paper, and the straight lines through those points
#pragma once
#include "platform/makers/raster.h"
#include <array>
#include <optional>
#include <vector>

namespace platform {

constexpr double EdgeSpread = 3;      // pixels, within which the points of one straight edge agree
constexpr double SlopeSpread = 0.005; // within which its slopes do

struct EdgePoint {
    double along = 0, across = 0; // for the left and right side y and x, for top and bottom x and y
    bool onBorder = false;        // no ground before it: the paper goes on outside the image
    bool isSharp = false;         // a step from dark to light, not a shade that fades
};

struct Edge {
    int turn = 0;    // the sign of its slope when the paper lies turned clockwise
    int outward = 0; // the sign of the way from the paper to the ground
    std::vector<EdgePoint> points;

    // Of the line through a point. An upright edge runs where x + slope * y is its offset, any other where
    // y - slope * x is.
    double Offset(const EdgePoint& point, double slope) const { return point.across - turn * slope * point.along; }
};

enum EdgeName { Left, Right, Top, Bottom };
constexpr EdgeName EdgeNames[] = {Left, Right, Top, Bottom};
using Outline = std::array<Edge, 4>;
bool IsUpright(EdgeName name);
int SizeAcross(const Raster& image, EdgeName name);

// Of the pixel there
int LightnessAt(const Raster& image, EdgeName name, int along, int across);
// How light the image is beside an edge. In black and white a tone is a pattern of dots, and a patch of them tells it.
// That lies along the edge and reaches outward, so that white paper begins with its first pixel.
int ToneAt(const Raster& image, EdgeName name, int along, int across);

int ProbeGap(const Raster& image); // pixels between two points of an edge
std::optional<Outline> FindOutline(const Raster& image, int lightestGround);
double FindSlope(const Outline& outline); // clockwise
double RefineSlope(const Outline& outline, double slope);

// Offsets of an edge of that slope
double OffsetOfShare(const Edge& edge, double slope, double share); // that share of its points lies further out
double EdgeOffset(const Edge& edge, double slope);
double Outermost(const Edge& edge, double slope = 0);

} // namespace platform
