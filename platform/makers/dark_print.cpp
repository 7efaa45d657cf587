#include "platform/makers/dark_print.h"

namespace platform {
namespace {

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

// The offset of the outermost print. It has many strokes on several lines, unlike dust and streaks on the ground, and
// darkness parts it from the light paper, unlike the teeth of a torn edge.
std::optional<double> FindPrintBeyond(const Raster& image, const Rectangle& paper, EdgeName name) {
    constexpr int FewestStrokes = 8, FewestLines = 3;
    constexpr double OnPaper = 0.75;    // where so many of the edge's points lie further out
    constexpr double MostSpecks = 0.02; // light pixels of a dark line
    const Edge& edge = paper.outline[name];
    const int step = std::max(ProbeGap(image) / 4, 1);
    const double border = paper.offsets[name] + edge.outward * GroundBefore(image, paper, name);
    std::optional<double> print;
    bool isParted = false;
    int lines = 0;
    for (double offset = OffsetOfShare(edge, paper.slope, OnPaper); edge.outward * (border - offset) > 0;
         offset += edge.outward * step) {
        const Strokes strokes = CountStrokes(image, paper, name, offset, step);
        isParted |= strokes.count < FewestStrokes / 2 && strokes.pixels < MostSpecks * paper.Length(name);
        lines = isParted && strokes.count >= FewestStrokes ? lines + 1 : 0;
        if (lines >= FewestLines || (print && strokes.count > 0)) print = offset; // the last may be a single letter
    }
    return print;
}

// In black and white, a dark picture at a sheet's end shows only as a ragged edge between two sides without ground.
bool EndsInDarkPicture(const Raster& image, const Rectangle& paper, EdgeName name) {
    constexpr double LongestPicture = 0.25; // of what is seen of the sheet
    const auto hasGround = [&](EdgeName side) { return GroundBefore(image, paper, side) > 0; };
    return image.depth == 1 && !paper.isClear[name] && std::ranges::none_of(Neighbours(name), hasGround) &&
           GroundBefore(image, paper, name) < LongestPicture * paper.Length(Neighbours(name)[0]);
}

} // namespace

void LookForDarkPrint(const Raster& image, Rectangle& paper) {
    for (const EdgeName name : EdgeNames) {
        std::optional<double>& print = paper.darkPrint[name];
        print = FindPrintBeyond(image, paper, name);
        if (!print && EndsInDarkPicture(image, paper, name)) print = paper.offsets[name];
        if (print) paper.isClear[name] = false;
    }
}

// Nothing shows where dark print ends. A small sheet has ground at both sides.
void WidenOverDarkPrint(const Raster& image, const std::optional<PageArea>& page, Rectangle& paper) {
    constexpr double LeastGround = 0.1; // of the image's width, beside a small sheet
    constexpr double Margin = 0.05;     // of the edge's length, past the last print
    const double beside = GroundBefore(image, paper, Left) + GroundBefore(image, paper, Right);
    const bool isSmall = !paper.darkPrint[Left] && !paper.darkPrint[Right] && beside > LeastGround * image.width;
    double narrowest = image.width + image.height;
    for (const EdgeName name : EdgeNames)
        if (!paper.darkPrint[name]) narrowest = std::min(narrowest, GroundBefore(image, paper, name));
    for (const EdgeName name : EdgeNames) {
        const std::optional<double> print = paper.darkPrint[name];
        if (!print) continue;
        const int outward = paper.outline[name].outward;
        const double ground = GroundBefore(image, paper, name), upToNarrowest = ground - narrowest;
        const double pastPrint = outward * (*print - paper.offsets[name]) + std::floor(Margin * paper.Length(name));
        double hidden = std::max(upToNarrowest, pastPrint); // the ground is as narrow as anywhere else
        if (isSmall && name == Bottom) hidden = pastPrint;  // it goes on to the page's end
        if (isSmall && name == Top && (page || pastPrint > upToNarrowest))
            hidden = ground - (page ? page->y : 0); // the sheet begins with its page
        paper.offsets[name] += outward * std::clamp(hidden, 0.0, ground);
    }
}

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

} // namespace platform
