// Two looks at a page. One evens the paper's shade and takes what is clearly dark. The other finds faint strokes: they
// are narrow and lie on lighter paper, while a tint is wide and counts as paper itself.
#include "platform/makers/paper_threshold.h"
#include "platform/makers/leptonica.h"
#include <algorithm>
#include <bit>
#include <new>

namespace platform {

namespace {
constexpr int Paper = 200;                     // Leptonica's grey for paper that was evened
constexpr int TileWidth = 10, TileHeight = 15; // pixels, in which it looks for the paper's shade

// With less than 5 x 5 tiles it gives up.
PixPtr RepeatedToFillTiles(PixPtr page) {
    constexpr int LeastWidth = 5 * TileWidth, LeastHeight = 5 * TileHeight;
    const int width = pixGetWidth(page.get()), height = pixGetHeight(page.get());
    if (width >= LeastWidth && height >= LeastHeight) return page;
    PixPtr larger = Owned(pixCreate(std::max(width, LeastWidth), std::max(height, LeastHeight), 8));
    for (int y = 0; y < LeastHeight; y += height)
        for (int x = 0; x < LeastWidth; x += width)
            pixRasterop(larger.get(), x, y, width, height, PIX_SRC, page.get(), 0, 0);
    return larger;
}

PixPtr DarkPrint(PIX* grey, int level) {
    constexpr int DarkestPaper = 80; // below it lies a band with light letters
    constexpr int PaperInTile = 40, SmoothedAcross = 2, SmoothedDown = 1;
    const PixPtr even = Owned(pixBackgroundNorm(grey, nullptr, nullptr, TileWidth, TileHeight, DarkestPaper,
                                                PaperInTile, Paper, SmoothedAcross, SmoothedDown));
    return Owned(pixThresholdToBinary(even.get(), level));
}

PixPtr Lightest(const PixPtr& tiles, int around) { return Owned(pixDilateGray(tiles.get(), around, around)); }
PixPtr Darkest(const PixPtr& tiles, int around) { return Owned(pixErodeGray(tiles.get(), around, around)); }

// In which the paper beside faint strokes is looked for: a millimetre, or a little less. Nobody tells the resolution,
// but most pages are about as wide. A power of two is quick.
int StrokeTile(PIX* page) {
    constexpr int Least = 8, InPage = 200;
    return std::max(int(std::bit_floor(unsigned(pixGetWidth(page)) / InPage)), Least);
}

// For each tile the grey below which a pixel belongs to a stroke. Beside darker print that is half-way to the paper:
// such print gets no bolder, and its shadows stay white.
PixPtr StrokeLevels(PIX* grey, int tile, int level) {
    constexpr int WidestStroke = 5, BesidePaper = 7, BesidePrint = 3; // tiles
    const PixPtr half = Owned(pixScaleAreaMap2(grey));
    const PixPtr mean = Owned(pixScaleAreaMap(half.get(), 2.0F / float(tile), 2.0F / float(tile)));
    const PixPtr paper = Darkest(Lightest(mean, WidestStroke), BesidePaper);
    const PixPtr print = Darkest(Owned(pixScaleGrayMinMax(half.get(), tile / 2, tile / 2, L_CHOOSE_MIN)), BesidePrint);
    PixPtr levels = Owned(pixCopy(nullptr, paper.get()));
    for (int y = 0; y < pixGetHeight(levels.get()); ++y)
        for (int x = 0; x < pixGetWidth(levels.get()); ++x) {
            l_uint32 light = 0, dark = 0;
            pixGetPixel(paper.get(), x, y, &light);
            pixGetPixel(print.get(), x, y, &dark);
            pixSetPixel(levels.get(), x, y, std::min((light + dark) / 2, light * level / Paper));
        }
    return levels;
}

void AddStrokes(PIX* black, PIX* grey, PIX* levels, int tile) {
    const int lastColumn = pixGetWidth(levels) - 1, lastRow = pixGetHeight(levels) - 1;
    for (int y = 0; y < pixGetHeight(grey); ++y) {
        const l_uint32* const pixels = pixGetData(grey) + ptrdiff_t(y) * pixGetWpl(grey);
        const l_uint32* const tiles = pixGetData(levels) + ptrdiff_t(std::min(y / tile, lastRow)) * pixGetWpl(levels);
        l_uint32* const bits = pixGetData(black) + ptrdiff_t(y) * pixGetWpl(black);
        for (int x = 0; x < pixGetWidth(grey); ++x)
            if (GET_DATA_BYTE(pixels, x) < GET_DATA_BYTE(tiles, std::min(x / tile, lastColumn))) SET_DATA_BIT(bits, x);
    }
}
} // namespace

bool ThresholdOnPaper(const GreyLines& page, unsigned char* bits, int lineBytes, PrintLevels levels) try {
    if (page.width <= 0 || page.height <= 0) return true;
    const PixPtr grey = RepeatedToFillTiles(ToPix(page.pixels, page.lineBytes, page.width, page.height, 8));
    const PixPtr black = DarkPrint(grey.get(), levels.any);
    const int tile = StrokeTile(grey.get());
    AddStrokes(black.get(), grey.get(), StrokeLevels(grey.get(), tile, levels.strokes).get(), tile);
    PixPtr white = Owned(pixCreate(page.width, page.height, 1));
    pixRasterop(white.get(), 0, 0, page.width, page.height, PIX_NOT(PIX_SRC), black.get(), 0, 0);
    FromPix(std::move(white), bits, lineBytes);
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

} // namespace platform
