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

template <int Samples>
void AverageLine(const std::vector<std::uint32_t>& sums, int lines, int from, int to, std::uint8_t* out) {
    constexpr float HalfIsDark = 0.25F; // white stays white, and what is half black does not become lighter
    int begin = 0;
    for (int pixel = 0; pixel < to; ++pixel, out += Samples) {
        const int end = Begin(pixel + 1, from, to);
        const float share = 1.0F / static_cast<float>((end - begin) * lines);
        std::array<std::uint32_t, Samples> sum{};
        for (; begin < end; ++begin) {
            for (int sample = 0; sample < Samples; ++sample) {
                sum[sample] += sums[static_cast<std::size_t>(begin) * Samples + sample];
            }
        }
        for (int sample = 0; sample < Samples; ++sample) {
            out[sample] = static_cast<std::uint8_t>(static_cast<float>(sum[sample]) * share + HalfIsDark);
        }
    }
}

Bitmap Average(const Bitmap& picture, int width, int height) {
    Bitmap reduced{width, height, picture.samples, {}};
    const std::size_t lineSize = static_cast<std::size_t>(width) * picture.samples;
    reduced.pixels.resize(lineSize * height);
    std::vector<std::uint32_t> sums(static_cast<std::size_t>(picture.width) * picture.samples);
    const std::uint8_t* in = picture.pixels.data();
    for (int y = 0; y < height; ++y) {
        const int lines = Begin(y + 1, picture.height, height) - Begin(y, picture.height, height);
        std::fill(sums.begin(), sums.end(), 0);
        for (int line = 0; line < lines; ++line, in += sums.size()) {
            std::transform(sums.begin(), sums.end(), in, sums.begin(), std::plus<std::uint32_t>());
        }
        std::uint8_t* out = reduced.pixels.data() + lineSize * y;
        picture.samples == 1 ? AverageLine<1>(sums, lines, picture.width, width, out)
                             : AverageLine<3>(sums, lines, picture.width, width, out);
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
    std::shared_ptr<const Bitmap>& latest = latest_[index];
    if (!latest || latest->width != width || latest->height != height) {
        latest = std::make_shared<const Bitmap>(Average(*picture, width, height));
    }
    return latest;
}

} // namespace platform
