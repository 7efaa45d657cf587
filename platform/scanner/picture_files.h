// Pictures from files, and as JPEG streams
#pragma once
#include <cstddef>
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "platform/scanner/sheets.h"

namespace platform {

// A PNG, JPEG, PBM, PGM or PPM file, upright as its orientation mark tells. Throws std::runtime_error with a text for
// the user.
Bitmap ReadPictureFile(const std::string& path);
bool IsPictureFile(const std::string& path); // by its first bytes

// One complete baseline stream. `nextLine` fills one line of width * samples bytes, from the top.
// Throws std::runtime_error when the format cannot hold the picture.
std::vector<std::uint8_t> EncodeJpeg(int width, int height, int samples, int quality,
                                     const std::function<void(std::uint8_t* line)>& nextLine, int xResolution = 0,
                                     int yResolution = 0);

} // namespace platform
