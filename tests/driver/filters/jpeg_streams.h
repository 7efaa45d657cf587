// Small JPEG streams for the tests, and a look at their pixels
#pragma once
#include "platform/scanner/picture_files.h"
#include "platform/system/root.h"
#include <algorithm>
#include <fstream>
#include <span>

using JpegStream = std::vector<unsigned char>;

inline JpegStream EncodedPicture(const platform::Bitmap& picture, int quality = 75) {
    auto next = picture.pixels.begin();
    return platform::EncodeJpeg(picture.width, picture.height, picture.samples, quality, [&](std::uint8_t* line) {
        next = std::ranges::copy_n(next, picture.width * picture.samples, line).in;
    });
}

// Throws at any damage
inline platform::Bitmap DecodedPicture(std::span<const unsigned char> stream) {
    const std::string path = platform::Root() / "page.jpg";
    std::ofstream(path, std::ios::binary).write(reinterpret_cast<const char*>(stream.data()), std::ssize(stream));
    return platform::ReadPictureFile(path);
}
