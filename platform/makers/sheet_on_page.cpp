#include "platform/makers/sheet_on_page.h"
#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>
#include <vector>

namespace platform {
namespace {

// ---- Light print on dark paper

constexpr int Cell = 8; // pixels; print is looked for in squares of so many

// In grey and colour a dim picture or caption is print, too: all but black ground is.
bool HasPrint(const Raster& image, int column, int line) {
    constexpr int Fewest = Cell / 2; // pixels of the thinnest stroke
    int light = 0;
    for (int y = line * Cell; y < (line + 1) * Cell; ++y)
        if (image.depth == 1)
            light += std::popcount(std::uint8_t(image.Line(y)[column] ^ (image.whiteIsZero ? 0xFF : 0)));
        else
            for (int x = column * Cell; x < (column + 1) * Cell; ++x)
                light += image.Lightness(x, y) > Raster::BlackGround;
    return light >= Fewest;
}

struct Extent {
    int left = 0, right = 0, top = 0, bottom = 0;
};

// Of everything light. A cell alone is a speck on the ground.
std::optional<Extent> FindPrint(const Raster& image) {
    const int columns = image.width / Cell, lines = image.height / Cell;
    std::vector<std::uint8_t> above(columns + 1), here(columns + 1); // each begins before the first cell
    Extent print{columns, 0, lines, 0};
    for (int line = 0; line < lines; ++line, std::swap(above, here))
        for (int column = 0; column < columns; ++column) {
            const int before = here[column], over = above[column + 1];
            here[column + 1] = HasPrint(image, column, line);
            if (!here[column + 1] || (!before && !over)) continue;
            print = {std::min(print.left, column - before), std::max(print.right, column + 1),
                     std::min(print.top, line - over), line + 1};
        }
    if (print.right == 0) return {};
    const auto end = [](int cell, int cells, int size) { return cell < cells ? cell * Cell : size; };
    return Extent{print.left * Cell, end(print.right, columns, image.width), print.top * Cell,
                  end(print.bottom, lines, image.height)};
}

// ---- The sheet, in the middle of its page

// Only the print shows of a sheet that is dark all over. It leaves as much room at each edge as at the page's top,
// where the sheet begins.
std::optional<PaperBox> FindDarkSheet(const Raster& page) {
    const std::optional<Extent> print = FindPrint(page);
    if (!print) return {};
    const int middle = page.width / 2;
    const int half = std::max(middle - print->left, print->right - middle) + print->top;
    // Sheets are cut a little smaller, and crooked ones leave ground in the corners. In black and white, dim print may
    // go on beside a title, which does not show.
    const bool isTitle = page.depth == 1 && print->bottom + print->top < 2 * half;
    const double wholePage = isTitle ? 0.65 : 0.9;
    if (2 * half > wholePage * page.width) return {};
    return PaperBox{middle - half, 0, 2 * half, std::min(print->bottom + print->top, page.height), {}};
}

// How far the sheet reaches at least. In black and white, light print on a dark side tells it.
Extent LeastExtent(const Raster& page, const PaperBox& paper, int room) {
    constexpr int Stairs = 2; // pixels, of a crooked edge
    const std::optional<Extent> print = page.depth == 1 ? FindPrint(page) : std::nullopt;
    if (!print) return {paper.x, paper.x + paper.width};
    const SlantedEdges& edges = paper.edges;
    float before = float(1 - paper.width), behind = before; // how far print lies outside of them; less than 0: inside
    for (int y = print->top; y < print->bottom; ++y) {
        int first = print->left, end = print->right;
        while (first < end && page.Lightness(first, y) == 0) ++first;
        while (first < end && page.Lightness(end - 1, y) == 0) --end;
        if (first == end) continue;
        before = std::max(before, edges.left - edges.slope * float(y) - float(first));
        behind = std::max(behind, float(end) - edges.right + edges.slope * float(y));
    }
    if (edges.slope != 0) room = std::max(room - Stairs, 0);
    return {std::max(paper.x - int(std::lround(before)) - room, 0),
            std::min(paper.x + paper.width + int(std::lround(behind)) + room, page.width)};
}

// Where dark print hides one side, the other tells where it lies, unless the paper goes on there beyond the page. In
// grey and colour the outline ends with the last letter, and the side may as well be torn: it gets a margin at most.
void PlaceDarkSides(const Raster& page, PaperBox& paper, int room) {
    if (paper.isLeftClear && paper.isRightClear) return;
    const Extent least = LeastExtent(page, paper, room);
    const int widestMargin = page.depth == 1 ? page.width : paper.width / 20;
    const int oldLeft = paper.x, oldRight = paper.x + paper.width;
    int left = oldLeft, right = oldRight;
    if (!paper.isLeftClear) {
        if (paper.isRightClear && oldRight < page.width) left = page.width - oldRight;
        left = std::clamp(left, least.left - widestMargin, least.left);
    }
    if (!paper.isRightClear) {
        if (paper.isLeftClear && oldLeft > 0) right = page.width - oldLeft;
        right = std::clamp(right, least.right, least.right + widestMargin);
    }
    paper.edges.left += float(left - oldLeft);
    paper.edges.right += float(right - oldRight);
    paper.x = left;
    paper.width = right - left;
}

} // namespace

std::optional<PaperBox> FindSheet(const Raster& page, int room) {
    std::optional<PaperBox> paper = FindPaperBox(page);
    const bool isLabel = paper && paper->y > paper->height; // for a sheet begins at the page's top
    if (!paper || isLabel) return FindDarkSheet(page);
    PlaceDarkSides(page, *paper, room);
    if (!paper->isTopClear) { // dark print hides where it begins
        paper->edges.top -= float(paper->y);
        paper->height += std::exchange(paper->y, 0);
    }
    return paper;
}

} // namespace platform
