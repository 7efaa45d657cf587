// Paper that lies crooked on the scanner's black ground, and a way to measure a page by its print
#pragma once
#include "platform/scanner/sheets.h"
#include <algorithm>
#include <cmath>
#include <numbers>

// All lengths in millimetres
struct CrookedPaper {
    double width = 90, length = 120;
    double degrees = 0;                                     // clockwise, about its middle
    double ground = 0;                                      // black that the picture has around it on each side
    std::function<platform::Rgb(double x, double y)> print; // from its top left corner; none: see StandardPrint

    static constexpr platform::Rgb Black{0, 0, 0}, White{255, 255, 255}, Red{200, 0, 0};
    static constexpr double RuleTop = 40, MarkStart = 20, MarkEnd = 30;

    // A rule for MeasureAngle, and above it a square that tells the top left corner
    platform::Rgb StandardPrint(double x, double y) const {
        if (x >= MarkStart && x < MarkEnd && y >= MarkStart && y < MarkEnd) return Red;
        return x >= 10 && x < width - 10 && y >= RuleTop && y < RuleTop + 2 ? Black : White;
    }

    double Radians() const { return degrees * std::numbers::pi / 180; }
    double PictureWidth() const {
        return width * std::cos(Radians()) + length * std::abs(std::sin(Radians())) + 2 * ground;
    }
    double PictureLength() const {
        return length * std::cos(Radians()) + width * std::abs(std::sin(Radians())) + 2 * ground;
    }
};

constexpr double MillimetresPerInch = 25.4;

// The upright picture around the paper, with one sample a pixel (the green one) or three
inline platform::Bitmap DrawPaper(const CrookedPaper& paper, int dpi, int samples = 1) {
    const double pixel = MillimetresPerInch / dpi, cosine = std::cos(paper.Radians()), sine = std::sin(paper.Radians());
    platform::Bitmap picture{int(std::lround(paper.PictureWidth() / pixel)),
                             int(std::lround(paper.PictureLength() / pixel)), samples};
    picture.pixels.resize(size_t(picture.width) * picture.height * samples);
    std::uint8_t* out = picture.pixels.data();
    for (int line = 0; line < picture.height; ++line)
        for (int column = 0; column < picture.width; ++column, out += samples) {
            const double right = (column + 0.5 - picture.width / 2.0) * pixel,
                         down = (line + 0.5 - picture.height / 2.0) * pixel;
            const double x = paper.width / 2 + right * cosine + down * sine,
                         y = paper.length / 2 - right * sine + down * cosine;
            if (x < 0 || x >= paper.width || y < 0 || y >= paper.length) continue;
            const platform::Rgb colour = paper.print ? paper.print(x, y) : paper.StandardPrint(x, y);
            out[samples / 2] = colour.green;
            if (samples == 3) out[0] = colour.red, out[2] = colour.blue;
        }
    return picture;
}

// For the feeder, the same on both sides. Scanned at the same resolution, each pixel is one of the picture.
inline platform::Sheet CrookedSheet(const CrookedPaper& paper, int dpi = 100) {
    const auto picture = std::make_shared<const platform::Bitmap>(DrawPaper(paper, dpi, 3));
    platform::Sheet sheet;
    sheet.width = picture->width * platform::UnitsPerInch / dpi;
    sheet.length = picture->height * platform::UnitsPerInch / dpi;
    sheet.pictures = {picture, picture};
    return sheet;
}

inline bool IsDark(const platform::Bitmap& picture, int x, int y) { // in colour: its green
    return picture.pixels.at((size_t(y) * picture.width + x) * picture.samples + picture.samples / 2) < 128;
}

// Degrees by which the rule of the standard print runs downhill; NaN without one. The page has the paper at its top
// left, a few degrees crooked at most.
inline double MeasureAngle(const platform::Bitmap& page, int dpi, const CrookedPaper& paper = {}) {
    const auto pixels = [dpi](double millimetres) { return int(millimetres * dpi / MillimetresPerInch); };
    const int first = pixels(15), end = pixels(paper.width - 15);
    double products = 0, squares = 0;
    for (int x = first; x < end; ++x) {
        double dark = 0, sum = 0;
        for (int y = pixels(CrookedPaper::RuleTop - 7); y < pixels(CrookedPaper::RuleTop + 9); ++y)
            if (IsDark(page, x, y)) ++dark, sum += y;
        const double fromMiddle = x - (first + end - 1) / 2.0;
        products += fromMiddle * sum / dark;
        squares += fromMiddle * fromMiddle;
    }
    return std::atan(products / squares) * 180 / std::numbers::pi;
}
