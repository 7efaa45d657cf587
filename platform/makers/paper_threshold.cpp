// A pixel is black where it is darker than one of two levels, which hold for a small tile of the page.
// The level of dark print evens the paper's shade and takes what is clearly dark. Dark paper that bears still darker
// print is looked for first, and has levels of its own.
// The level of strokes finds faint ones: they are narrow and lie on lighter paper, while a tint is wide and counts as
// paper itself.
#include "platform/makers/paper_threshold.h"
#include "platform/makers/leptonica.h"
#include "platform/packed_bits.h"
#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <new>
#include <vector>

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

PixPtr Lightest(const PixPtr& tiles, int around) { return Owned(pixDilateGray(tiles.get(), around, around)); }
PixPtr Darkest(const PixPtr& tiles, int around) { return Owned(pixErodeGray(tiles.get(), around, around)); }

PixPtr Eroded(const PixPtr& mask, int around) { return Owned(pixErodeBrick(nullptr, mask.get(), around, around)); }

// 0 beyond the edge, as one map may have a tile more than another
int At(const PixPtr& tiles, int x, int y) {
    l_uint32 value = 0;
    pixGetPixel(tiles.get(), x, y, &value);
    return int(value);
}

template <class LevelOfTile> PixPtr MapOfTiles(int width, int height, LevelOfTile levelOf) {
    PixPtr tiles = Owned(pixCreate(width, height, 8));
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) pixSetPixel(tiles.get(), x, y, l_uint32(levelOf(x, y)));
    return tiles;
}

PixPtr BehindDarkStrokes(const PixPtr& tiles) {
    constexpr int WidestStroke = 5, BesidePaper = 7;
    return Darkest(Lightest(tiles, WidestStroke), BesidePaper);
}

// The page in tiles that are a millimetre wide, or a little less. Nobody tells the resolution, but most pages are about
// as wide. A power of two is quick.
struct Tiles {
    static constexpr int Least = 8, InPage = 200;

    explicit Tiles(PIX* grey)
        : size(std::max(int(std::bit_floor(unsigned(pixGetWidth(grey)) / InPage)), Least)),
          half(Owned(pixScaleAreaMap2(grey))), darkest(Extreme(L_CHOOSE_MIN)) {
        const float scale = 2.0F / float(size);
        paper = BehindDarkStrokes(Owned(pixScaleAreaMap(half.get(), scale, scale)));
        width = pixGetWidth(paper.get()), height = pixGetHeight(paper.get());
    }
    PixPtr Extreme(int which) const { return Owned(pixScaleGrayMinMax(half.get(), size / 2, size / 2, which)); }

    int size, width, height;
    PixPtr half, darkest, paper; // half: the page in half its size
};

// The grey of dark paper that bears darker print, and 0 elsewhere. All other dark areas are print themselves: bars,
// photographs, bands with light letters.
PixPtr DarkPaper(const Tiles& tiles) {
    constexpr int Black = 24, Light = 112; // dark paper lies between them
    constexpr int Border = 7;              // three tiles beside an area, which also show what lies there
    const PixPtr ground = BehindDarkStrokes(tiles.darkest); // light strokes leave it as it is
    const PixPtr dark = Owned(pixThresholdToBinary(ground.get(), Light));
    const PixPtr notBlack = Owned(pixGenerateMaskByBand(ground.get(), Black, Light, 1, 0));
    const PixPtr paper = Owned(pixAnd(nullptr, notBlack.get(), Eroded(dark, Border).get()));
    l_int32 isEmpty = 0;
    pixZero(paper.get(), &isEmpty);
    if (isEmpty) return Owned(pixCreateTemplate(ground.get())); // as on most pages

    struct Strokes {
        int darker = 0, lighter = 0;
    };
    std::map<int, Strokes> strokes; // by area
    const auto isPrint = [](int grey, int on) {
        constexpr int Print = 128, Contrast = 20;
        return grey * Paper < on * Print && on - grey >= Contrast;
    };
    const PixPtr areas = Owned(pixConnCompTransform(dark.get(), 4, 32));
    const PixPtr inside = Eroded(paper, Border), lightest = tiles.Extreme(L_CHOOSE_MAX);
    for (int y = 0; y < tiles.height; ++y)
        for (int x = 0; x < tiles.width; ++x) {
            if (!At(inside, x, y)) continue;
            auto& [darker, lighter] = strokes[At(areas, x, y)];
            darker += isPrint(At(tiles.darkest, x, y), At(ground, x, y));
            lighter += isPrint(At(ground, x, y), At(lightest, x, y));
        }
    const PixPtr found = MapOfTiles(tiles.width, tiles.height, [&](int x, int y) {
        if (!At(paper, x, y)) return 0;
        const auto [darker, lighter] = strokes[At(areas, x, y)];
        return darker > 2 * lighter ? At(ground, x, y) : 0;
    });
    return Lightest(found, 2 * Border + 1); // the borders belong to it
}

// For each tile the grey below which a pixel is dark print, which is darker than `level` once the paper is evened
PixPtr DarkLevels(PIX* grey, const Tiles& tiles, int level) {
    constexpr int DarkestPaper = 80; // below it lies a band with light letters
    constexpr int PaperInTile = 40, SmoothedAcross = 2, SmoothedDown = 1, Unchanged = 256, White = 255;
    PIX* found = nullptr;
    pixGetBackgroundGrayMap(grey, nullptr, TileWidth, TileHeight, DarkestPaper, PaperInTile, &found);
    const PixPtr paper(found); // none: all is darker
    const PixPtr lightening =
        paper ? Owned(pixGetInvBackgroundMap(paper.get(), Paper, SmoothedAcross, SmoothedDown)) : PixPtr();
    const int width = (pixGetWidth(grey) + TileWidth - 1) / TileWidth,
              height = (pixGetHeight(grey) + TileHeight - 1) / TileHeight;
    const PixPtr darkPaper = DarkPaper(tiles);
    return MapOfTiles(width, height, [&](int x, int y) {
        // The other tiles have another size: the one below the middle counts.
        const int column = (x * TileWidth + TileWidth / 2) / tiles.size,
                  row = (y * TileHeight + TileHeight / 2) / tiles.size;
        if (const int dark = At(darkPaper, std::min(column, tiles.width - 1), std::min(row, tiles.height - 1)))
            return dark * level / Paper;
        const int factor = lightening ? At(lightening, x, y) : Unchanged;
        return std::min((level * Unchanged + factor - 1) / factor, White);
    });
}

// For each tile the grey below which a pixel belongs to a stroke. Beside darker print that is half-way to the paper:
// such print gets no bolder, and its shadows stay white.
PixPtr StrokeLevels(const Tiles& tiles, int level) {
    constexpr int BesidePrint = 3;
    const PixPtr print = Darkest(tiles.darkest, BesidePrint);
    return MapOfTiles(tiles.width, tiles.height, [&](int x, int y) {
        const int light = At(tiles.paper, x, y), dark = At(print, x, y);
        return std::min((light + dark) / 2, light * level / Paper);
    });
}

// Raises the levels of a line's pixels to those of their tiles. What lies behind the last tile belongs to it.
void RaiseLevels(std::vector<std::uint8_t>& levels, const PixPtr& tiles, int row, int tileWidth) {
    const int lastRow = pixGetHeight(tiles.get()) - 1, lastColumn = pixGetWidth(tiles.get()) - 1;
    const int width = int(levels.size());
    for (int x = 0, column = 0; x < width; ++column) {
        const int level = At(tiles, std::min(column, lastColumn), std::min(row, lastRow));
        for (const int end = std::min(x + tileWidth, width); x < end; ++x)
            levels[x] = std::uint8_t(std::max<int>(levels[x], level));
    }
}
} // namespace

bool ThresholdOnPaper(const GreyLines& page, unsigned char* bits, int lineBytes, PrintLevels levels) try {
    if (page.width <= 0 || page.height <= 0) return true;
    const PixPtr grey = RepeatedToFillTiles(ToPix(page.pixels, page.lineBytes, page.width, page.height, 8));
    const Tiles tiles(grey.get());
    const PixPtr dark = DarkLevels(grey.get(), tiles, levels.any), strokes = StrokeLevels(tiles, levels.strokes);
    std::vector<std::uint8_t> blackBelow(page.width), white(page.width);
    for (int y = 0; y < page.height; ++y, bits += lineBytes) {
        if (y % TileHeight == 0 || y % tiles.size == 0) { // the line begins a row of tiles
            std::ranges::fill(blackBelow, 0);
            RaiseLevels(blackBelow, dark, y / TileHeight, TileWidth);
            RaiseLevels(blackBelow, strokes, y / tiles.size, tiles.size);
        }
        const unsigned char* const pixels = page.pixels + ptrdiff_t(y) * page.lineBytes;
        for (int x = 0; x < page.width; ++x) white[x] = pixels[x] < blackBelow[x] ? 0 : 0xFF;
        std::memset(bits, 0, lineBytes);
        PackBits(bits, white.data(), page.width);
    }
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

} // namespace platform
