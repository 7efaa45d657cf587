// KorAddon.dll over FreeType: the text is drawn once into a mask, which is turned and laid on each image
#include "platform/makers/kor_addon.h"
#include "platform/library_table.h"

#include <algorithm>
#include <cstdint>
#include <memory>
#include <new>
#include <string>
#include <vector>

#include <ft2build.h>
#include FT_FREETYPE_H

namespace {

constexpr char FontFile[] = "/usr/share/fonts/truetype/dejavu/DejaVuSansMono.ttf";
constexpr int NormalPoints = 12, SmallPoints = 8;
constexpr int FinestResolution = 2400; // a damaged header may claim any
constexpr int Subpixels = 64;          // FreeType's lengths count in these
constexpr int Full = 255;
constexpr int Failed = -1;

// The codes that the imprinter has for characters of its own
constexpr std::pair<char, char32_t> ImprinterCharacters[] = {
    {0x1C, U'\u2191'}, {0x1D, U'\u2193'}, {0x1E, U'\u2192'}, {0x1F, U'\u2190'}, {0x7F, U'\\'}};

char32_t ToUnicode(char character) {
    for (const auto& [code, unicode] : ImprinterCharacters)
        if (code == character) return unicode;
    return static_cast<unsigned char>(character);
}

// How much of each pixel the ink covers
struct Mask {
    int width = 0, height = 0;
    std::vector<std::uint8_t> ink = std::vector<std::uint8_t>(std::size_t(width) * height);

    std::uint8_t& At(int x, int y) { return ink[std::size_t(y) * width + x]; }
    std::uint8_t At(int x, int y) const { return ink[std::size_t(y) * width + x]; }

    void Add(const FT_Bitmap& glyph, int left, int top) {
        for (int y = std::max(top, 0); y < std::min(top + int(glyph.rows), height); ++y)
            for (int x = std::max(left, 0); x < std::min(left + int(glyph.width), width); ++x)
                At(x, y) = std::max(At(x, y), glyph.buffer[(y - top) * glyph.pitch + x - left]);
    }
    Mask TurnedLeft() const {
        Mask turned{height, width};
        for (int y = 0; y < height; ++y)
            for (int x = 0; x < width; ++x) turned.At(y, width - 1 - x) = At(x, y);
        return turned;
    }
};

class Font {
public:
    Font() {
        FT_Library library = nullptr;
        if (FT_Init_FreeType(&library) != 0) return;
        m_Library.reset(library);
        if (FT_New_Face(library, FontFile, 0, &m_Face) != 0) m_Face = nullptr;
    }
    bool IsLoaded() const { return m_Face != nullptr; }

    // Every character has the same width. Empty: the font has no such size.
    Mask Draw(const std::string& text, int points, int xResolution, int yResolution) {
        if (FT_Set_Char_Size(m_Face, 0, points * Subpixels, xResolution, yResolution) != 0) return {};
        const FT_Size_Metrics& size = m_Face->size->metrics;
        const int step = int(size.max_advance / Subpixels), baseline = int(size.ascender / Subpixels);
        Mask mask{step * int(text.size()), baseline - int(size.descender / Subpixels)};
        for (int i = 0; i < int(text.size()); ++i) {
            if (FT_Load_Char(m_Face, ToUnicode(text[i]), FT_LOAD_RENDER) != 0) continue;
            const FT_GlyphSlotRec& glyph = *m_Face->glyph;
            mask.Add(glyph.bitmap, i * step + glyph.bitmap_left, baseline - glyph.bitmap_top);
        }
        return mask;
    }

private:
    std::unique_ptr<FT_LibraryRec_, decltype(&FT_Done_FreeType)> m_Library{nullptr, FT_Done_FreeType};
    FT_Face m_Face = nullptr; // ends with its library
};

enum class Colours { BlackOnWhite, WhiteOnBlack, BlackOnImage };

int Blend(Colours colours, int ink, int ground) {
    if (colours == Colours::WhiteOnBlack) return ink;
    return (colours == Colours::BlackOnWhite ? Full : ground) * (Full - ink) / Full;
}

bool CanPrintOn(const IMAGEINFO& image) {
    const bool isBiLevel = image.lBps == 1 && image.lSpp == 1;
    return image.lpBuffer && (isBiLevel || (image.lBps == 8 && (image.lSpp == 1 || image.lRGBOrder == 0)));
}

void PrintPixel(const IMAGEINFO& image, int x, int y, Colours colours, int ink) {
    std::uint8_t* const line = image.lpBuffer + std::size_t(y) * image.lSync;
    if (image.lBps == 1) {
        const int bit = 0x80 >> x % 8;
        const bool isBlack = Blend(colours, ink, line[x / 8] & bit ? 0 : Full) <= Full / 2;
        line[x / 8] = std::uint8_t(isBlack ? line[x / 8] | bit : line[x / 8] & ~bit);
        return;
    }
    for (int i = x * image.lSpp; i < (x + 1) * image.lSpp; ++i) line[i] = std::uint8_t(Blend(colours, ink, line[i]));
}

class Addon final : public IKorAddon {
public:
    bool HasFont() const { return m_Font.IsLoaded(); }

    void Release() override { delete this; }
    void SetBlackOnWhite() override { m_Colours = Colours::BlackOnWhite; }
    void SetWhiteOnBlack() override { m_Colours = Colours::WhiteOnBlack; }
    void SetBlackOnImage() override { m_Colours = Colours::BlackOnImage; }
    void SetRightToLeft() override { m_RightToLeft = true; }
    void SetLeftToRight() override { m_RightToLeft = false; }
    void SetNormalFont() override { m_Points = NormalPoints; }
    void SetSmallFont() override { m_Points = SmallPoints; }
    void SetAngle(int degrees) override { m_TextTurns = degrees / 90 & 3; }
    void SetDocumentUpright() override { m_DocumentTurns &= ~1; }
    void SetDocumentSideways() override { m_DocumentTurns |= 1; }
    void SetDocument0() override { m_DocumentTurns = 0; }
    void SetDocument90() override { m_DocumentTurns = 1; }
    void SetDocument180() override { m_DocumentTurns = 2; }
    void SetDocument270() override { m_DocumentTurns = 3; }

    int Begin(IMAGEINFO* firstBand, int, int, const char* text) override {
        End();
        const auto [coarser, finer] = std::minmax(firstBand->lXResolution, firstBand->lYResolution);
        if (coarser < 1 || finer > FinestResolution) return Failed;
        try {
            m_Mask = DrawTurned(text, firstBand->lXResolution, firstBand->lYResolution);
        } catch (const std::bad_alloc&) {
            return Failed;
        }
        return 0;
    }
    int Print(IMAGEINFO* image, int x, int y, const char* text) override {
        const int result = Begin(image, x, y, text);
        return result != 0 ? result : PrintBand(image, x, y);
    }
    int PrintBand(IMAGEINFO* band, int x, int y) override {
        if (!CanPrintOn(*band)) return Failed;
        const int left = m_DocumentTurns == 1 || m_DocumentTurns == 2 ? x + 1 - m_Mask.width : x;
        const int top = m_DocumentTurns >= 2 ? y + 1 - m_Mask.height : y;
        for (int row = std::max(top, 0); row < std::min(top + m_Mask.height, band->lHeight); ++row)
            for (int column = std::max(left, 0); column < std::min(left + m_Mask.width, band->lWidth); ++column)
                PrintPixel(*band, column, row, m_Colours, m_Mask.At(column - left, row - top));
        return 0;
    }
    void End() override { m_Mask = {}; }

private:
    Mask DrawTurned(std::string text, int xResolution, int yResolution) {
        const int turns = m_DocumentTurns == 2 ? (m_TextTurns + 2) % 4 : m_TextTurns;
        const int turnsOnPaper = (turns + m_DocumentTurns) % 4;
        const bool readsRightToLeft = turnsOnPaper == 1 || turnsOnPaper == 2;
        if (readsRightToLeft != m_RightToLeft) std::ranges::reverse(text);
        if (turns % 2 != 0) std::swap(xResolution, yResolution);
        Mask mask = m_Font.Draw(text, m_Points, xResolution, yResolution);
        for (int i = 0; i < turns; ++i) mask = mask.TurnedLeft();
        return mask;
    }

    Font m_Font;
    Mask m_Mask;
    Colours m_Colours = Colours::BlackOnWhite;
    bool m_RightToLeft = false;
    int m_Points = NormalPoints;
    int m_TextTurns = 0, m_DocumentTurns = 0; // quarters: counter-clockwise, clockwise
};

IKorAddon* CreateAddon() {
    std::unique_ptr<Addon> addon(new (std::nothrow) Addon);
    return addon && addon->HasFont() ? addon.release() : nullptr;
}

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {koraddon::FileName, platform::SharedFiles, {platform::Export(koraddon::CreateAddonInstance, CreateAddon)}});

} // namespace
