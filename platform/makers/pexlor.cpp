#include "platform/makers/pexlor.h"
#include "platform/library_table.h"
#include "platform/makers/paper_turn.h"
#include <algorithm>
#include <cmath>
#include <cstring>
#include <new>
#include <numbers>
#include <utility>

namespace {
using platform::Raster;

enum Result { Done, BadArgument, NoPaper, NoMemory };

int g_Mode = pexlor::BiLevel;
std::optional<platform::PageArea> g_NextPage;
struct {
    int x = 0, y = 0, width = 0, height = 0;
    double slant = 0;
} g_Last;

// The caller blackens the last columns, also where they show paper. Turned, they would be a line across its corner.
int SeenWidth(const Raster& image) {
    constexpr int BlackenedColumns = 3;
    const int seen = image.width - BlackenedColumns;
    for (int y = 0; y < image.height; ++y)
        for (int x = std::max(seen, 0); x < image.width; ++x)
            if (image.Lightness(x, y) > Raster::UsualGround) return image.width;
    return seen;
}

void ClearAround(const Raster& target, const platform::PaperPlace& paper, int lineBytes) {
    const int used = paper.width * target.depth / 8;
    for (int y = 0; y < target.height; ++y) {
        const int kept = y < paper.height ? used : 0;
        std::memset(target.Line(y) + kept, 0, lineBytes - kept);
    }
}

Result Deskew(unsigned char* source, unsigned char* destination, int lineBytes, int width, int height, int depth) {
    const int planes = depth == pexlor::DepthOfPlanes ? 3 : 1, bits = planes == 3 ? 8 : depth;
    if (!source || !destination || (bits != 1 && bits != 8 && bits != 24) || 1LL * width * bits > 8LL * lineBytes)
        return BadArgument;
    const auto planeOf = [&](unsigned char* pixels, int plane) {
        return Raster{pixels + plane * lineBytes, planes * lineBytes, width, height, bits};
    };
    Raster searched = planeOf(source, planes / 2); // green is the lightest
    searched.width = SeenWidth(searched);
    std::optional<platform::PaperPlace> paper = FindPaper(searched, std::exchange(g_NextPage, {}));
    if (!paper) return NoPaper;
    paper->width = std::min(paper->width, width);
    paper->height = std::min(paper->height, height);

    for (int plane = 0; plane < planes; ++plane) {
        Raster seen = planeOf(source, plane);
        seen.width = searched.width;
        ClearAround(planeOf(destination, plane), *paper, lineBytes);
        CopyPaperUpright(planeOf(destination, plane), seen, *paper);
    }
    g_Last = {int(std::lround(paper->x)), int(std::lround(paper->y)), paper->width, paper->height,
              paper->angle * 180 / std::numbers::pi};
    return Done;
}

int RemoveSlant(unsigned char* source, unsigned char* destination, int lineBytes, int width, int height, int depth,
                int) {
    g_Last = {};
    try {
        return Deskew(source, destination, lineBytes, width, height, depth);
    } catch (const std::bad_alloc&) {
        return NoMemory;
    }
}

// The depth of each page tells what the mode would.
int SetMode(int mode) { return mode == pexlor::QueryMode ? g_Mode : g_Mode = mode; }

void SetPage(int x, int y, int width, int height, bool isBox) { g_NextPage = {x, y, width, height, isBox}; }

double GetSlant() { return g_Last.slant; }
int GetWidth() { return g_Last.width; }
int GetHeight() { return g_Last.height; }
void GetInfo(pexlor::Info* info) { *info = {}; }
void GetCorner(int* x, int* y) { *x = g_Last.x, *y = g_Last.y; }

using platform::Export;
[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({pexlor::FileName,
                               platform::SharedFiles,
                               {Export(pexlor::pex_lor, RemoveSlant), Export(pexlor::pxl_modeset, SetMode),
                                Export(pexlor::pxl_setpage, SetPage), Export(pexlor::get_slant, GetSlant),
                                Export(pexlor::pxl_getwidth, GetWidth), Export(pexlor::pxl_getheight, GetHeight),
                                Export(pexlor::pxl_getinfo, GetInfo), Export(pexlor::pxl_getcorner, GetCorner)}});
} // namespace
