#include "platform/scanner/sheet_image.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <utility>

#include "platform/packed_bits.h"
#include "platform/scanner/picture_files.h"

namespace platform {
namespace {

std::uint8_t Grey(int red, int green, int blue) {
    return static_cast<std::uint8_t>((red * 77 + green * 150 + blue * 29) >> 8);
}

// One loop for each pair of pixel forms: the scanner spends its time here.
template <int From, int To>
void CopyPixels(const std::uint8_t* base, const int* offsets, int count, std::uint8_t* out) {
    for (int i = 0; i < count; ++i, out += To) {
        const std::uint8_t* pixel = base + offsets[i];
        if constexpr (From == 3 && To == 1) {
            *out = Grey(pixel[0], pixel[1], pixel[2]);
        } else {
            for (int sample = 0; sample < To; ++sample) {
                out[sample] = pixel[From == 1 ? 0 : sample];
            }
        }
    }
}

// Brightness bends the levels between black and white, so that paper stays white when faint print becomes darker.
// Contrast then spreads them around the middle.
GammaTable Exposure(int brightness, int contrast) {
    constexpr int Middle = 128;
    const double bend = std::exp2((Middle - brightness) / 48.0);
    const double spread = contrast == 0 ? 1 : std::exp2((contrast - Middle) / 96.0);
    GammaTable table;
    for (std::uint8_t& level : table) {
        const double bent = 255 * std::pow(level / 255.0, bend);
        level = static_cast<std::uint8_t>(std::clamp(std::lround((bent - Middle) * spread) + Middle, 0L, 255L));
    }
    return table;
}

std::vector<GammaTable> LevelsOf(const Window& window, const GammaTables* gamma) {
    const GammaTable exposure = Exposure(window.brightness, window.contrast);
    if (gamma == nullptr && exposure == GammaTable()) {
        return {};
    }
    std::vector<GammaTable> levels(window.colour ? 3 : 1, exposure);
    for (std::size_t sample = 0; gamma != nullptr && sample < levels.size(); ++sample) {
        for (std::uint8_t& level : levels[sample]) {
            level = (*gamma)[sample + window.colour][level];
        }
    }
    return levels;
}

} // namespace

GammaTable::GammaTable() { std::iota(begin(), end(), std::uint8_t{0}); }

Area MeasuredArea(const Sheet& sheet) {
    const int left = (FieldWidth - sheet.width) / 2 + sheet.shift;
    const Margins& extra = sheet.margins;
    return {left - extra.left, -extra.top, sheet.width + extra.left + extra.right,
            sheet.length + extra.top + extra.bottom};
}

// `start` lies in units before (-) or behind (+) the sheet's edge. A pixel shows the point in its middle.
SheetImage::Axis::Axis(int start, int pixels, int resolution, int sheetLength) : points(pixels) {
    first = last = 0;
    for (int i = 0; i < pixels; ++i) {
        points[i] = start + static_cast<int>((std::int64_t{i} * 2 + 1) * UnitsPerInch / 2 / resolution);
        first += points[i] < 0;
        last += points[i] < sheetLength;
    }
}

void SheetImage::Axis::Reverse() {
    const int pixels = static_cast<int>(points.size());
    std::reverse(points.begin(), points.end());
    first = pixels - std::exchange(last, pixels - first);
}

// Turns points of the sheet into offsets in a bitmap that covers it.
void SheetImage::Axis::Scale(int length, int pixels, int step) {
    for (int i = first; i < last; ++i) {
        points[i] = static_cast<int>(std::int64_t{points[i]} * pixels / length) * step;
    }
}

SheetImage::SheetImage(const Sheet& sheet, Side side, const Window& window, const Area& area, const GammaTables* gamma)
    : m_Side(side), m_Painter(sheet.painter),
      m_Bitmap(m_Painter ? nullptr : sheet.pictures[static_cast<std::size_t>(side)]), m_Colour(window.colour),
      m_Bilevel(window.bitsPerPixel == 1), m_Halftone(window.halftone), m_DropOut(window.dropOut),
      m_Levels(LevelsOf(window, gamma)), m_Turned(window.rotation == 90 || window.rotation == 270),
      m_Across(area.x - (FieldWidth - sheet.width) / 2 - sheet.shift,
               static_cast<int>(std::int64_t{area.width} * window.xResolution / UnitsPerInch), window.xResolution,
               sheet.width),
      m_Down(area.y, static_cast<int>(std::int64_t{area.length} * window.yResolution / UnitsPerInch),
             window.yResolution, sheet.length) {
    if (m_Bitmap) {
        m_Across.Scale(sheet.width, m_Bitmap->width, m_Bitmap->samples);
        m_Down.Scale(sheet.length, m_Bitmap->height, m_Bitmap->width * m_Bitmap->samples);
    }
    if (window.rotation == 180 || window.rotation == 270) {
        m_Across.Reverse();
    }
    if (window.rotation == 180 || window.rotation == 90) {
        m_Down.Reverse();
    }
    if (m_Turned) {
        std::swap(m_Across, m_Down);
    }
    m_Lines = m_Across.points.empty() ? 0 : static_cast<int>(m_Down.points.size()) + sheet.extraLines;
    m_Pixels.resize(m_Across.points.size() * (m_Colour ? 3 : 1));
    if (window.jpegQuality > 0 && m_Lines > 0) {
        Compress(window);
    }
}

std::size_t SheetImage::Read(std::uint8_t* data, std::size_t size) {
    std::size_t done = 0;
    while (done < size) {
        if (m_Ready.empty()) {
            if (m_Line == m_Lines) {
                break;
            }
            DrawLine();
            if (m_Bilevel) {
                m_Halftone ? PackDots() : PackBits();
            }
            m_Ready = m_Bilevel ? m_Packed : m_Pixels;
        }
        const std::size_t count = std::min(size - done, m_Ready.size());
        std::memcpy(data + done, m_Ready.data(), count);
        m_Ready = m_Ready.subspan(count);
        done += count;
    }
    return done;
}

void SheetImage::DrawLine() {
    const int line = m_Line++;
    const int samples = m_Colour ? 3 : 1;
    if (line >= static_cast<int>(m_Down.points.size()) || !m_Down.Sees(line)) {
        std::fill(m_Pixels.begin(), m_Pixels.end(), 0);
        return;
    }
    const bool sameAsBefore = !m_Painter && line > 0 && m_Down.Sees(line - 1) &&
                              (!m_Bitmap || m_Down.points[line] == m_Down.points[line - 1]);
    if (sameAsBefore) {
        return;
    }
    std::uint8_t* paper = m_Pixels.data() + m_Across.first * samples;
    if (m_Painter) {
        DrawFromPainter(paper);
    } else if (m_Bitmap) {
        DrawFromBitmap(paper);
    } else {
        std::memset(paper, 255, static_cast<std::size_t>(m_Across.last - m_Across.first) * samples);
    }
    if (!m_Levels.empty()) {
        ApplyLevels(paper);
    }
}

void SheetImage::DrawFromBitmap(std::uint8_t* out) const {
    const std::uint8_t* base = m_Bitmap->pixels.data() + m_Down.points[m_Line - 1];
    const int* offsets = m_Across.points.data() + m_Across.first;
    const int count = m_Across.last - m_Across.first;
    if (m_Bitmap->samples == 1) {
        m_Colour ? CopyPixels<1, 3>(base, offsets, count, out) : CopyPixels<1, 1>(base, offsets, count, out);
    } else if (m_DropOut != 0 && !m_Colour) { // under light of that colour it is as bright as the paper
        CopyPixels<1, 1>(base + m_DropOut - 1, offsets, count, out);
    } else {
        m_Colour ? CopyPixels<3, 3>(base, offsets, count, out) : CopyPixels<3, 1>(base, offsets, count, out);
    }
}

void SheetImage::DrawFromPainter(std::uint8_t* out) const {
    const int along = m_Down.points[m_Line - 1];
    for (int i = m_Across.first; i < m_Across.last; ++i) {
        const int point = m_Across.points[i];
        const Rgb colour = m_Turned ? m_Painter(m_Side, along, point) : m_Painter(m_Side, point, along);
        if (m_Colour) {
            *out++ = colour.red;
            *out++ = colour.green;
            *out++ = colour.blue;
        } else {
            const std::uint8_t lights[] = {Grey(colour.red, colour.green, colour.blue), colour.red, colour.green,
                                           colour.blue};
            *out++ = lights[m_DropOut];
        }
    }
}

void SheetImage::ApplyLevels(std::uint8_t* out) const {
    const int samples = m_Colour ? 3 : 1;
    for (int i = m_Across.first; i < m_Across.last; ++i) {
        for (int sample = 0; sample < samples; ++sample, ++out) {
            *out = m_Levels[sample][*out];
        }
    }
}

// A set bit is white.
void SheetImage::PackBits() {
    m_Packed.resize((m_Pixels.size() + 7) / 8);
    platform::PackBits(m_Packed.data(), m_Pixels.data(), static_cast<int>(m_Pixels.size()));
}

// What a pixel is lighter or darker than its dot goes on to its neighbours, by the shares of Floyd and Steinberg.
void SheetImage::PackDots() {
    m_Packed.assign((m_Pixels.size() + 7) / 8, 0);
    m_Carried.resize(m_Pixels.size() + 2); // one more pixel at each end
    int right = 0;
    int belowRight = 0;
    for (std::size_t i = 0; i < m_Pixels.size(); ++i) {
        const int level = m_Pixels[i] * 16 + m_Carried[i + 1] + right;
        const bool white = level >= 128 * 16;
        const int rest = level - (white ? 255 * 16 : 0);
        m_Packed[i / 8] = static_cast<std::uint8_t>(m_Packed[i / 8] | white << (7 - i % 8));
        right = rest * 7 / 16;
        m_Carried[i] += rest * 3 / 16;
        m_Carried[i + 1] = rest * 5 / 16 + belowRight;
        belowRight = rest / 16;
    }
}

void SheetImage::Compress(const Window& window) {
    m_Packed = EncodeJpeg(
        static_cast<int>(m_Across.points.size()), m_Lines, m_Colour ? 3 : 1, window.jpegQuality,
        [this](std::uint8_t* line) {
            DrawLine();
            std::memcpy(line, m_Pixels.data(), m_Pixels.size());
        },
        m_Turned ? window.yResolution : window.xResolution, m_Turned ? window.xResolution : window.yResolution);
    m_Ready = m_Packed;
}

} // namespace platform
