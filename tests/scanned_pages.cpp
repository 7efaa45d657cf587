#include "tests/scanned_pages.h"
#include "tests/driver/filters/jpeg_streams.h"
#include <stdexcept>

std::vector<host::Page> ReadAll(host::PageReader& reader) {
    std::vector<host::Page> pages;
    for (host::Page page; reader.Read(page);) pages.push_back(std::move(page));
    return pages;
}

static platform::Bitmap Decoded(const host::Page& page) {
    platform::Bitmap picture = DecodedPicture(page.data);
    if (picture.width != page.width || picture.height != page.length || picture.samples != page.samples)
        throw std::runtime_error("a stream of " + std::to_string(picture.width) + " x " +
                                 std::to_string(picture.height) + " x " + std::to_string(picture.samples));
    return picture;
}

platform::Bitmap PictureOf(const host::Page& page) {
    if (page.IsJpeg()) return Decoded(page);
    const size_t lineBytes = page.LineBytes(), lineSamples = size_t(page.width) * page.samples;
    if (page.data.size() != lineBytes * page.length)
        throw std::runtime_error(std::to_string(page.data.size()) + " bytes of data");
    platform::Bitmap picture{page.width, page.length, page.samples};
    picture.pixels.resize(lineSamples * page.length);
    const bool isBiLevel = page.bits == 1;
    const int inversion = page.photometric == 0 ? 0xFF : 0;
    std::uint8_t* out = picture.pixels.data();
    for (const unsigned char* line = page.data.data(); line != page.data.data() + page.data.size(); line += lineBytes)
        for (size_t x = 0; x < lineSamples; ++x)
            *out++ = std::uint8_t((isBiLevel ? (line[x / 8] >> (7 - x % 8) & 1) * 0xFF : line[x]) ^ inversion);
    return picture;
}
