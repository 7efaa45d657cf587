// Two looks at a page. One evens the paper's shade and takes what is clearly dark. The other finds faint strokes: they
// are narrow and lie on lighter paper, while a tint is wide and counts as paper itself.
#include "platform/makers/paper_threshold.h"
#include "platform/makers/leptonica.h"
#include "platform/packed_bits.h"
#include <algorithm>
#include <bit>
#include <cstring>
#include <map>
#include <new>
#include <utility>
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

// A millimetre wide, or a little less. Nobody tells the resolution, but most pages are about as wide. A power of two is
// quick.
struct Tiles {
    static constexpr int Least = 8, InPage = 200, WidestStroke = 5, BesidePaper = 7;

    explicit Tiles(PIX* grey)
        : size(std::max(int(std::bit_floor(unsigned(pixGetWidth(grey)) / InPage)), Least)),
          half(Owned(pixScaleAreaMap2(grey))), darkest(Extreme(L_CHOOSE_MIN)) {
        const float scale = 2.0F / float(size);
        const PixPtr mean = Owned(pixScaleAreaMap(half.get(), scale, scale));
        paper = BehindDarkStrokes(mean);
        width = pixGetWidth(paper.get()), height = pixGetHeight(paper.get());
    }
    static PixPtr BehindDarkStrokes(const PixPtr& tiles) { return Darkest(Lightest(tiles, WidestStroke), BesidePaper); }
    PixPtr Extreme(int which) const { return Owned(pixScaleGrayMinMax(half.get(), size / 2, size / 2, which)); }

    int size, width, height;
    PixPtr half, darkest, paper; // half: the page in half its size
};

// The grey of dark paper that bears darker print, and 0 elsewhere. All other dark areas are print themselves: bars,
// photographs, bands with light letters.
PixPtr DarkPaper(const Tiles& tiles) {
    constexpr int Black = 24, Light = 112; // dark paper lies between them
    constexpr int Border = 7;              // three tiles beside an area, which also show what lies there
    const PixPtr ground = Tiles::BehindDarkStrokes(tiles.darkest); // light strokes leave it as it is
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

// The level of each pixel of a line
class LineLevels {
public:
    LineLevels(PixPtr tiles, int tileWidth, int tileHeight, int width)
        : m_Tiles(std::move(tiles)), m_TileWidth(tileWidth), m_TileHeight(tileHeight), m_Line(width) {}

    const std::uint8_t* Of(int y) { // asked line by line, from 0 on
        if (y % m_TileHeight == 0) Spread(std::min(y / m_TileHeight, pixGetHeight(m_Tiles.get()) - 1));
        return m_Line.data();
    }

private:
    // What lies behind the last tile belongs to it.
    void Spread(int row) {
        const l_uint32* const tiles = pixGetData(m_Tiles.get()) + ptrdiff_t(row) * pixGetWpl(m_Tiles.get());
        const int last = pixGetWidth(m_Tiles.get()) - 1, width = int(m_Line.size());
        for (int x = 0, column = 0; x < width; x += m_TileWidth, ++column)
            std::fill_n(&m_Line[x], std::min(m_TileWidth, width - x), GET_DATA_BYTE(tiles, std::min(column, last)));
    }

    const PixPtr m_Tiles;
    const int m_TileWidth, m_TileHeight;
    std::vector<std::uint8_t> m_Line;
};
} // namespace

bool ThresholdOnPaper(const GreyLines& page, unsigned char* bits, int lineBytes, PrintLevels levels) try {
    if (page.width <= 0 || page.height <= 0) return true;
    const PixPtr grey = RepeatedToFillTiles(ToPix(page.pixels, page.lineBytes, page.width, page.height, 8));
    const Tiles tiles(grey.get());
    LineLevels dark(DarkLevels(grey.get(), tiles, levels.any), TileWidth, TileHeight, page.width);
    LineLevels strokes(StrokeLevels(tiles, levels.strokes), tiles.size, tiles.size, page.width);
    std::vector<std::uint8_t> white(page.width);
    for (int y = 0; y < page.height; ++y, bits += lineBytes) {
        const unsigned char* const pixels = page.pixels + ptrdiff_t(y) * page.lineBytes;
        const std::uint8_t *const darkBelow = dark.Of(y), *const strokeBelow = strokes.Of(y);
        for (int x = 0; x < page.width; ++x) white[x] = pixels[x] < std::max(darkBelow[x], strokeBelow[x]) ? 0 : 0xFF;
        std::memset(bits, 0, lineBytes);
        PackBits(bits, white.data(), page.width);
    }
    return true;
} catch (const std::bad_alloc&) {
    return false;
}

} // namespace platform
