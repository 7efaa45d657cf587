#include "platform/scanner/sheet_image.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numeric>
#include <utility>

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
    : side_(side), painter_(sheet.painter),
      bitmap_(painter_ ? nullptr : sheet.pictures[static_cast<std::size_t>(side)]), colour_(window.colour),
      bilevel_(window.bitsPerPixel == 1), halftone_(window.halftone), dropOut_(window.dropOut),
      levels_(LevelsOf(window, gamma)), turned_(window.rotation == 90 || window.rotation == 270),
      across_(area.x - (FieldWidth - sheet.width) / 2 - sheet.shift,
              static_cast<int>(std::int64_t{area.width} * window.xResolution / UnitsPerInch), window.xResolution,
              sheet.width),
      down_(area.y, static_cast<int>(std::int64_t{area.length} * window.yResolution / UnitsPerInch), window.yResolution,
            sheet.length) {
    if (bitmap_) {
        across_.Scale(sheet.width, bitmap_->width, bitmap_->samples);
        down_.Scale(sheet.length, bitmap_->height, bitmap_->width * bitmap_->samples);
    }
    if (window.rotation == 180 || window.rotation == 270) {
        across_.Reverse();
    }
    if (window.rotation == 180 || window.rotation == 90) {
        down_.Reverse();
    }
    if (turned_) {
        std::swap(across_, down_);
    }
    lines_ = across_.points.empty() ? 0 : static_cast<int>(down_.points.size()) + sheet.extraLines;
    pixels_.resize(across_.points.size() * (colour_ ? 3 : 1));
    if (window.jpegQuality > 0 && lines_ > 0) {
        Compress(window);
    }
}

std::size_t SheetImage::Read(std::uint8_t* data, std::size_t size) {
    std::size_t done = 0;
    while (done < size) {
        if (ready_.empty()) {
            if (line_ == lines_) {
                break;
            }
            DrawLine();
            if (bilevel_) {
                halftone_ ? PackDots() : PackBits();
            }
            ready_ = bilevel_ ? packed_ : pixels_;
        }
        const std::size_t count = std::min(size - done, ready_.size());
        std::memcpy(data + done, ready_.data(), count);
        ready_ = ready_.subspan(count);
        done += count;
    }
    return done;
}

void SheetImage::DrawLine() {
    const int line = line_++;
    const int samples = colour_ ? 3 : 1;
    if (line >= static_cast<int>(down_.points.size()) || !down_.Sees(line)) {
        std::fill(pixels_.begin(), pixels_.end(), 0);
        return;
    }
    const bool sameAsBefore =
        !painter_ && line > 0 && down_.Sees(line - 1) && (!bitmap_ || down_.points[line] == down_.points[line - 1]);
    if (sameAsBefore) {
        return;
    }
    std::uint8_t* paper = pixels_.data() + across_.first * samples;
    if (painter_) {
        DrawFromPainter(paper);
    } else if (bitmap_) {
        DrawFromBitmap(paper);
    } else {
        std::memset(paper, 255, static_cast<std::size_t>(across_.last - across_.first) * samples);
    }
    if (!levels_.empty()) {
        ApplyLevels(paper);
    }
}

void SheetImage::DrawFromBitmap(std::uint8_t* out) const {
    const std::uint8_t* base = bitmap_->pixels.data() + down_.points[line_ - 1];
    const int* offsets = across_.points.data() + across_.first;
    const int count = across_.last - across_.first;
    if (bitmap_->samples == 1) {
        colour_ ? CopyPixels<1, 3>(base, offsets, count, out) : CopyPixels<1, 1>(base, offsets, count, out);
    } else if (dropOut_ != 0 && !colour_) { // under light of that colour it is as bright as the paper
        CopyPixels<1, 1>(base + dropOut_ - 1, offsets, count, out);
    } else {
        colour_ ? CopyPixels<3, 3>(base, offsets, count, out) : CopyPixels<3, 1>(base, offsets, count, out);
    }
}

void SheetImage::DrawFromPainter(std::uint8_t* out) const {
    const int along = down_.points[line_ - 1];
    for (int i = across_.first; i < across_.last; ++i) {
        const int point = across_.points[i];
        const Rgb colour = turned_ ? painter_(side_, along, point) : painter_(side_, point, along);
        if (colour_) {
            *out++ = colour.red;
            *out++ = colour.green;
            *out++ = colour.blue;
        } else {
            const std::uint8_t lights[] = {Grey(colour.red, colour.green, colour.blue), colour.red, colour.green,
                                           colour.blue};
            *out++ = lights[dropOut_];
        }
    }
}

void SheetImage::ApplyLevels(std::uint8_t* out) const {
    const int samples = colour_ ? 3 : 1;
    for (int i = across_.first; i < across_.last; ++i) {
        for (int sample = 0; sample < samples; ++sample, ++out) {
            *out = levels_[sample][*out];
        }
    }
}

// The first pixel lies in the top bit; a set bit is white.
void SheetImage::PackBits() {
    packed_.assign((pixels_.size() + 7) / 8, 0);
    for (std::size_t i = 0; i < pixels_.size(); ++i) {
        packed_[i / 8] = static_cast<std::uint8_t>(packed_[i / 8] | (pixels_[i] >= 128) << (7 - i % 8));
    }
}

// What a pixel is lighter or darker than its dot goes on to its neighbours, by the shares of Floyd and Steinberg.
void SheetImage::PackDots() {
    packed_.assign((pixels_.size() + 7) / 8, 0);
    carried_.resize(pixels_.size() + 2); // one more pixel at each end
    int right = 0;
    int belowRight = 0;
    for (std::size_t i = 0; i < pixels_.size(); ++i) {
        const int level = pixels_[i] * 16 + carried_[i + 1] + right;
        const bool white = level >= 128 * 16;
        const int rest = level - (white ? 255 * 16 : 0);
        packed_[i / 8] = static_cast<std::uint8_t>(packed_[i / 8] | white << (7 - i % 8));
        right = rest * 7 / 16;
        carried_[i] += rest * 3 / 16;
        carried_[i + 1] = rest * 5 / 16 + belowRight;
        belowRight = rest / 16;
    }
}

void SheetImage::Compress(const Window& window) {
    packed_ = EncodeJpeg(
        static_cast<int>(across_.points.size()), lines_, colour_ ? 3 : 1, window.jpegQuality,
        [this](std::uint8_t* line) {
            DrawLine();
            std::memcpy(line, pixels_.data(), pixels_.size());
        },
        turned_ ? window.yResolution : window.xResolution, turned_ ? window.xResolution : window.yResolution);
    ready_ = packed_;
}

} // namespace platform
