#include "platform/makers/paper_outline.h"
#include <algorithm>
#include <cmath>
#include <span>

namespace platform {

// ---- The points

namespace {
constexpr int ShortestRun = 8; // of paper pixels; what is shorter is dust or noise

// Looks at a run from its far end, so that most of the ground is skipped.
std::optional<int> FirstRun(int count, auto isPaper) {
    for (int start = 0; start + ShortestRun <= count;) {
        int at = start + ShortestRun - 1;
        while (at >= start && isPaper(at)) --at;
        if (at < start) return start;
        start = at + 1;
    }
    return {};
}

// Adds the first paper that is met on a line, seen from the edge's own border
void Probe(const Raster& image, EdgeName name, Edge& edge, int line, int lightestGround) {
    const int count = SizeAcross(image, name);
    const auto lightness = [&](int depth) {
        return ToneAt(image, name, line, edge.outward < 0 ? depth : count - 1 - depth);
    };
    const std::optional<int> depth = FirstRun(count, [&](int at) { return lightness(at) > lightestGround; });
    if (!depth) return;
    const int rise = lightness(*depth + ShortestRun / 2) - lightness(std::max(*depth - ShortestRun / 2, 0));
    edge.points.push_back(
        {line + 0.5, double(edge.outward < 0 ? *depth : count - *depth), *depth == 0, 2 * rise > lightestGround});
}
} // namespace

bool IsUpright(EdgeName name) { return name == Left || name == Right; }
int SizeAcross(const Raster& image, EdgeName name) { return IsUpright(name) ? image.width : image.height; }

int LightnessAt(const Raster& image, EdgeName name, int along, int across) {
    return IsUpright(name) ? image.Lightness(across, along) : image.Lightness(along, across);
}

int ToneAt(const Raster& image, EdgeName name, int along, int across) {
    if (image.depth != 1) return LightnessAt(image, name, along, across);
    const bool isUpright = IsUpright(name);
    constexpr int Length = 11, Depth = 3;
    struct Span {
        int first, end;
    };
    const auto within = [](int first, int count, int size) {
        return Span{std::max(first, 0), std::min(first + count, size)};
    };
    const int first = name == Left || name == Top ? across - Depth + 1 : across, start = along - Length / 2;
    const Span columns = within(isUpright ? first : start, isUpright ? Depth : Length, image.width);
    const Span lines = within(isUpright ? start : first, isUpright ? Length : Depth, image.height);
    const int width = columns.end - columns.first, last = columns.end - 1;
    int set = 0;
    for (int y = lines.first; y < lines.end; ++y) {
        unsigned bits = 0;
        for (int byte = columns.first / 8; byte <= last / 8; ++byte) bits = bits << 8 | image.Line(y)[byte];
        bits = bits >> (7 - last % 8) & ((1U << width) - 1);
        for (; bits != 0; bits &= bits - 1) ++set; // most of what is looked at is black
    }
    const int dots = width * (lines.end - lines.first);
    return 255 * (image.whiteIsZero ? dots - set : set) / dots;
}

int ProbeGap(const Raster& image) {
    constexpr int FewestProbes = 128, WidestGap = 16;
    return std::clamp(std::min(image.width, image.height) / FewestProbes, 1, WidestGap);
}

std::optional<Outline> FindOutline(const Raster& image, int lightestGround) {
    const int gap = ProbeGap(image);
    Outline outline{{{-1, -1}, {-1, 1}, {1, -1}, {1, 1}}};
    for (const EdgeName name : EdgeNames)
        for (int line = gap / 2; line < (IsUpright(name) ? image.height : image.width); line += gap)
            Probe(image, name, outline[name], line, lightestGround);
    // In black and white, a worn spot at the image's border may show from one side only.
    if (std::ranges::any_of(outline, [](const Edge& edge) { return edge.points.empty(); })) return {};
    return outline;
}

// ---- The edges

double OffsetOfShare(const Edge& edge, double slope, double share) {
    std::vector<double> offsets;
    for (const EdgePoint& point : edge.points) offsets.push_back(edge.outward * edge.Offset(point, slope));
    const auto chosen = offsets.begin() + int(share * double(offsets.size()));
    std::ranges::nth_element(offsets, chosen, std::greater());
    return edge.outward * *chosen;
}

// Specks lie further out, and cut corners and dark print further in. Points on the border only tell that the paper goes
// on behind it.
double EdgeOffset(const Edge& edge, double slope) {
    constexpr double MostSpecks = 0.1;          // of the points
    const double stairs = slope != 0 ? 0.5 : 0; // by which the pixels of a slanted edge stand out
    const auto seen = std::ranges::count(edge.points, false, &EdgePoint::onBorder);
    return OffsetOfShare(edge, slope, MostSpecks * double(seen) / double(edge.points.size())) - edge.outward * stairs;
}

// The outermost point on a smooth stretch of the side. Specks and streaks on the ground are too short for one.
double Outermost(const Edge& edge, double slope) {
    constexpr size_t Stretches = 24, FewestPoints = 3; // the shortest is one of so many parts of the side
    const std::vector<EdgePoint>& points = edge.points;
    const size_t shortest = std::max(points.size() / Stretches, FewestPoints);
    const auto outward = [&](const EdgePoint& point) { return edge.outward * edge.Offset(point, slope); };
    double outermost = edge.outward * EdgeOffset(edge, slope);
    for (size_t first = 0, last = 2; last < points.size(); ++last) {
        const EdgePoint &a = points[last - 2], &b = points[last - 1], &c = points[last];
        if (a.along + c.along != 2 * b.along || std::abs(a.across + c.across - 2 * b.across) > EdgeSpread)
            first = last - 1;
        else if (last - first + 1 >= shortest)
            outermost = std::max({outermost, outward(points[last + 1 - shortest]), outward(c)});
    }
    return edge.outward * outermost;
}

// ---- The angle

namespace {
constexpr double Steepest = 0.99; // What is steeper belongs to the next side. At 1 a box fits paper of any size.

struct Vote {
    double value = 0;
    int voter = 0;
};

// The largest group whose values differ by no more than the spread. Sorts the votes.
std::span<const Vote> DensestGroup(std::vector<Vote>& votes, double spread) {
    std::ranges::sort(votes, {}, &Vote::value);
    std::span<const Vote> densest;
    for (auto first = votes.begin(), end = first; first != votes.end(); ++first) {
        while (end != votes.end() && end->value - first->value <= spread) ++end;
        if (end - first > std::ssize(densest)) densest = {first, end};
    }
    return densest;
}

double Mean(std::span<const Vote> votes) {
    double sum = 0;
    for (const Vote& vote : votes) sum += vote.value;
    return sum / double(votes.size());
}

int CountEdges(std::span<const Vote> votes) {
    std::array<bool, std::tuple_size_v<Outline>> voted{};
    for (const Vote& vote : votes) voted[vote.voter] = true;
    return int(std::ranges::count(voted, true));
}

// Between points a quarter of a side apart
struct Slopes {
    std::vector<Vote> votes; // the voter is the edge
    size_t pairs = 0;        // also those that tell nothing
    double spread = SlopeSpread;
};

Slopes MeasureSlopes(const Outline& outline) {
    Slopes slopes;
    double distances = 0;
    for (const EdgeName name : EdgeNames) {
        const Edge& edge = outline[name];
        const size_t apart = std::max<size_t>(edge.points.size() / 4, 1);
        for (size_t i = apart; i < edge.points.size(); ++i, ++slopes.pairs) {
            const EdgePoint &from = edge.points[i - apart], &to = edge.points[i];
            const double distance = to.along - from.along, slope = edge.turn * (to.across - from.across) / distance;
            distances += distance;
            if (!from.onBorder && !to.onBorder && std::abs(slope) < Steepest) slopes.votes.push_back({slope, name});
        }
    }
    // On small paper a single pixel is more than the usual spread.
    if (distances > 0) slopes.spread = std::max(SlopeSpread, 2 * double(slopes.pairs) / distances);
    return slopes;
}

// Least squares through those points of each side that lie on one line of about this slope
double FitSlope(const Outline& outline, double slope, double spread) {
    double products = 0, squares = 0;
    for (const Edge& edge : outline) {
        std::vector<Vote> offsets; // the voter is the point
        for (int i = 0; i < std::ssize(edge.points); ++i)
            if (!edge.points[i].onBorder) offsets.push_back({edge.Offset(edge.points[i], slope), i});
        const std::span<const Vote> line = DensestGroup(offsets, spread);
        double middle = 0;
        for (const Vote& vote : line) middle += edge.points[vote.voter].along / double(line.size());
        for (const Vote& vote : line) {
            const double along = edge.points[vote.voter].along - middle;
            products += edge.turn * along * vote.value;
            squares += along * along;
        }
    }
    return squares > 0 ? slope + products / squares : slope;
}

struct Quorum {
    double pairs; // their share of all
    int edges;
};

// 0 when too few agree: hardly any ground shows then, and dark print would pass for an edge.
double AgreedSlope(const Outline& outline, Quorum quorum) {
    Slopes slopes = MeasureSlopes(outline);
    const std::span<const Vote> agreed = DensestGroup(slopes.votes, slopes.spread);
    if (double(agreed.size()) < quorum.pairs * double(slopes.pairs) || CountEdges(agreed) < quorum.edges) return 0;

    return RefineSlope(outline, Mean(agreed));
}
} // namespace

double RefineSlope(const Outline& outline, double slope) {
    double longest = 0;
    for (const Edge& edge : outline) longest = std::max(longest, edge.points.back().along - edge.points.front().along);
    const double spread = std::max(EdgeSpread, SlopeSpread * longest);
    slope = FitSlope(outline, FitSlope(outline, slope, 2 * spread), spread);
    const bool isPaper = std::abs(slope) < Steepest;        // and no speck with few points
    const bool isTurned = std::abs(slope) * longest >= 0.5; // by less than half a pixel would only blur the page
    return isPaper && isTurned ? slope : 0;
}

// Whatever hides the corners of crooked paper is upright like the image's border, and says as little. But so is
// straight paper, of which only its dark print would be left: therefore three sides must agree.
double FindSlope(const Outline& outline) {
    Outline inner = outline;
    for (Edge& edge : inner) {
        const double outermost = Outermost(edge);
        for (EdgePoint& point : edge.points) point.onBorder |= edge.outward * (point.across - outermost) >= 0;
    }
    const double slope = AgreedSlope(inner, {.pairs = 0.1, .edges = 3});
    return slope != 0 ? slope : AgreedSlope(outline, {.pairs = 0.2, .edges = 1});
}

} // namespace platform
