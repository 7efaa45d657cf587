// Finds paper on the scanner's black ground. It goes by the edges: print may be crooked, curved or absent.
#pragma once
#include "platform/makers/raster.h"
#include "platform/makers/slanted_edges.h"
#include <optional>

namespace platform {

// In pixels; (0, 0) is the top left corner of the image's first pixel.
struct PaperPlace {
    double angle = 0;    // radians, clockwise. With 0 the corner lies on whole pixels.
    double x = 0, y = 0; // the paper's top left corner, which may lie outside the image
    int width = 0, height = 0;
    bool isDark = false; // then so is what of it lies outside the image
};

// The page that an image was scanned for. The sheet begins at its top, and a smaller one lies in its middle.
struct PageArea {
    int x = 0, y = 0, width = 0, height = 0;
    bool isBox = false; // no page, but the upright box around the sheet
};
std::optional<PaperPlace> FindPaper(const Raster& image, const std::optional<PageArea>& page = {});

struct PaperBox {
    int x = 0, y = 0, width = 0, height = 0;
    SlantedEdges edges;                                                 // of the paper in it
    bool isLeftClear = false, isRightClear = false, isTopClear = false; // else dark print may hide where it ends
};
// The upright box around all the paper
std::optional<PaperBox> FindPaperBox(const Raster& image, const std::optional<PageArea>& page = {});

} // namespace platform
