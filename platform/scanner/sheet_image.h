// The picture of a side as the scanner sends it
#pragma once
#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <vector>

#include "platform/scanner/sheets.h"

namespace platform {

// A rectangle of the scan field in units. The field begins 6 inch left of the feeder's middle, at the paper's top.
struct Area {
    int x = 0;
    int y = 0;
    int width = 0;
    int length = 0;
};

inline constexpr int FieldWidth = 12 * UnitsPerInch;

// The level that each level of the sensor becomes. At first they are the same.
struct GammaTable : std::array<std::uint8_t, 256> {
    GammaTable();
};
using GammaTables = std::array<GammaTable, 4>; // grey, red, green, blue

// What SET WINDOW asks of the picture of one side.
struct Window {
    int xResolution = 300;
    int yResolution = 300;
    Area area{0, 0, FieldWidth, UnitsFromMillimetres(297)};
    int bitsPerPixel = 8;
    bool colour = false;
    bool halftone = false; // in 1 bit: shades become patterns of dots
    int brightness = 128;  // 1 to 255; more is lighter
    int contrast = 0;      // 1 to 255; 128 as well as 0 leaves it as it is
    int dropOut = 0;       // what has this colour vanishes from a picture without colours: 1 red, 2 green, 3 blue
    int jpegQuality = 0;   // 0: not compressed
    int rotation = 0;      // degrees, clockwise
    bool gamma = false;    // through the side's tables
};

// The sheet as the scanner measures it.
Area MeasuredArea(const Sheet& sheet);

// One side of a sheet in the form a window asks for, drawn while it is read.
class SheetImage {
public:
    SheetImage(const Sheet& sheet, Side side, const Window& window, const Area& area,
               const GammaTables* gamma = nullptr);
    SheetImage(const SheetImage&) = delete;
    SheetImage& operator=(const SheetImage&) = delete;

    // Fewer bytes than asked for: the image is at its end.
    std::size_t Read(std::uint8_t* data, std::size_t size);

private:
    // For each pixel of a line or column: the point of the sheet below it. Pixels outside [first, last) see no paper.
    struct Axis {
        std::vector<int> points;
        int first = 0;
        int last = 0;

        Axis(int start, int pixels, int resolution, int sheetLength);
        void Reverse();
        bool Sees(int pixel) const { return pixel >= first && pixel < last; }
        void Scale(int length, int pixels, int step);
    };

    void DrawLine();
    void DrawFromBitmap(std::uint8_t* out) const;
    void DrawFromPainter(std::uint8_t* out) const;
    void ApplyLevels(std::uint8_t* out) const;
    void PackBits();
    void PackDots();
    void Compress(const Window& window);

    Side m_Side;
    Painter m_Painter;
    std::shared_ptr<const Bitmap> m_Bitmap;
    bool m_Colour;
    bool m_Bilevel;
    bool m_Halftone;
    int m_DropOut;
    std::vector<GammaTable> m_Levels; // one for each sample of a pixel; none where they would change nothing
    bool m_Turned;                    // lines of the image are columns of the sheet
    Axis m_Across;                    // along a line of the image
    Axis m_Down;
    int m_Lines;
    int m_Line = 0;                        // the next one to draw
    std::vector<std::uint8_t> m_Pixels;    // the line drawn last, 8 bits a sample
    std::vector<std::uint8_t> m_Packed;    // the same as 1-bit pixels; or the whole JPEG stream
    std::vector<int> m_Carried;            // to the pixels of the next line: what dots above them are too dark
    std::span<const std::uint8_t> m_Ready; // what is drawn and not yet read
};

} // namespace platform
