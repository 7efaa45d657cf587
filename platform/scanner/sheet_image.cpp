#include "platform/scanner/sheet_image.h"

#include <algorithm>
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
      bilevel_(window.bitsPerPixel == 1), threshold_(window.threshold),
      gamma_(gamma != nullptr ? &(*gamma)[window.colour ? 1 : 0] : nullptr),
      turned_(window.rotation == 90 || window.rotation == 270),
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
        Compress(window.jpegQuality);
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
                Threshold();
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
    if (gamma_ != nullptr) {
        ApplyGamma(paper);
    }
}

void SheetImage::DrawFromBitmap(std::uint8_t* out) const {
    const std::uint8_t* base = bitmap_->pixels.data() + down_.points[line_ - 1];
    const int* offsets = across_.points.data() + across_.first;
    const int count = across_.last - across_.first;
    if (bitmap_->samples == 1) {
        colour_ ? CopyPixels<1, 3>(base, offsets, count, out) : CopyPixels<1, 1>(base, offsets, count, out);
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
            *out++ = Grey(colour.red, colour.green, colour.blue);
        }
    }
}

void SheetImage::ApplyGamma(std::uint8_t* out) const {
    const int samples = colour_ ? 3 : 1;
    for (int i = across_.first; i < across_.last; ++i) {
        for (int sample = 0; sample < samples; ++sample, ++out) {
            *out = gamma_[sample][*out];
        }
    }
}

// The first pixel lies in the top bit; a set bit is white.
void SheetImage::Threshold() {
    packed_.assign((pixels_.size() + 7) / 8, 0);
    for (std::size_t i = 0; i < pixels_.size(); ++i) {
        packed_[i / 8] = static_cast<std::uint8_t>(packed_[i / 8] | (pixels_[i] >= threshold_) << (7 - i % 8));
    }
}

void SheetImage::Compress(int quality) {
    packed_ = EncodeJpeg(static_cast<int>(across_.points.size()), lines_, colour_ ? 3 : 1, quality,
                         [this](std::uint8_t* line) {
                             DrawLine();
                             std::memcpy(line, pixels_.data(), pixels_.size());
                         });
    ready_ = packed_;
}

} // namespace platform
