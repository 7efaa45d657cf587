// A sheet as large as its page: what is seen of it tells where the rest lies
#pragma once
#include "platform/makers/paper_edges.h"
#include "platform/makers/paper_rectangle.h"

namespace platform {

struct WholeSheet {
    PageArea page;                 // as long as the sheet
    std::array<bool, 4> isThere{}; // the paper shows this edge of it
};
// None: the paper is no such sheet.
std::optional<WholeSheet> FindWholeSheet(const Raster& image, PageArea page, const Rectangle& paper);
void GrowToSheet(const Raster& image, const WholeSheet& sheet, Rectangle& paper);

// In black and white, a dark sheet shows only what is light on it.
bool LiesOnDarkSheet(const Raster& image, const PageArea& page, const Rectangle& field);
std::optional<Rectangle> DarkSheetAround(const Raster& image, const PageArea& page, Rectangle light);

} // namespace platform
