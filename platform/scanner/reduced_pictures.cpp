#include "platform/scanner/reduced_pictures.h"

#include <algorithm>
#include <functional>
#include <vector>

namespace platform {
namespace {

// Pixels that a scan has along the sheet; as many as the picture has where the resolutions differ by rounding only.
int Reduced(int pixels, int sheetLength, int resolution) {
    const std::int64_t scanned = std::max<std::int64_t>(std::int64_t{sheetLength} * resolution / UnitsPerInch, 1);
    return pixels * std::int64_t{15} > scanned * 16 ? static_cast<int>(scanned) : pixels;
}

// Where the pixel begins in a line that has more of them. Each of those belongs to one pixel: the half of a thin line
// that another one would get could turn both white.
int Begin(int pixel, int from, int to) { return static_cast<int>(std::int64_t{pixel} * from / to); }

struct Box { // of a pixel, in the longer line
    std::size_t begin;
    std::size_t end;
    float share; // of each pixel in it
};

std::vector<Box> Boxes(int from, int to) {
    std::vector<Box> boxes;
    for (int pixel = 0; pixel < to; ++pixel) {
        const int begin = Begin(pixel, from, to);
        const int end = Begin(pixel + 1, from, to);
        boxes.push_back(
            {static_cast<std::size_t>(begin), static_cast<std::size_t>(end), 1.0F / static_cast<float>(end - begin)});
    }
    return boxes;
}

// `sums` begins with a pixel of zeros.
template <int Samples>
void AverageLine(std::vector<std::uint32_t>& sums, const std::vector<Box>& boxes, float lineShare, std::uint8_t* out) {
    constexpr float HalfIsDark = 0.25F; // white stays white, and what is half black does not become lighter
    std::array<std::uint32_t, Samples> total{};
    for (std::size_t i = 0; i < sums.size(); i += Samples) { // the difference of two of them is a whole box
        for (std::size_t sample = 0; sample < Samples; ++sample) {
            sums[i + sample] = total[sample] += sums[i + sample];
        }
    }
    for (const Box& box : boxes) {
        for (std::size_t sample = 0; sample < Samples; ++sample) {
            const std::uint32_t sum = sums[box.end * Samples + sample] - sums[box.begin * Samples + sample];
            *out++ = static_cast<std::uint8_t>(static_cast<float>(sum) * box.share * lineShare + HalfIsDark);
        }
    }
}

Bitmap Average(const Bitmap& picture, int width, int height) {
    Bitmap reduced{width, height, picture.samples, {}};
    const std::size_t lineSize = static_cast<std::size_t>(width) * picture.samples;
    reduced.pixels.resize(lineSize * height);
    const std::vector<Box> columns = Boxes(picture.width, width);
    std::vector<std::uint32_t> sums((static_cast<std::size_t>(picture.width) + 1) * picture.samples);
    const auto first = sums.begin() + picture.samples;
    const std::uint8_t* in = picture.pixels.data();
    std::uint8_t* out = reduced.pixels.data();
    for (const Box& lines : Boxes(picture.height, height)) {
        std::fill(first, sums.end(), 0);
        for (std::size_t line = lines.begin; line < lines.end; ++line, in += sums.end() - first) {
            std::transform(first, sums.end(), in, first, std::plus<std::uint32_t>());
        }
        picture.samples == 1 ? AverageLine<1>(sums, columns, lines.share, out)
                             : AverageLine<3>(sums, columns, lines.share, out);
        out += lineSize;
    }
    return reduced;
}

} // namespace

std::shared_ptr<const Bitmap> ReducedPictures::Get(const Sheet& sheet, Side side, int xResolution, int yResolution) {
    const auto index = static_cast<std::size_t>(side);
    const std::shared_ptr<const Bitmap>& picture = sheet.pictures[index];
    if (!picture) {
        return nullptr;
    }
    const int width = Reduced(picture->width, sheet.width, xResolution);
    const int height = Reduced(picture->height, sheet.length, yResolution);
    if (width == picture->width && height == picture->height) {
        return picture;
    }
    std::shared_ptr<const Bitmap>& latest = m_Latest[index];
    if (!latest || latest->width != width || latest->height != height) {
        latest = std::make_shared<const Bitmap>(Average(*picture, width, height));
    }
    return latest;
}

} // namespace platform
