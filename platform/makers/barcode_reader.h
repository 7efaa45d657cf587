// Reads one barcode with zxing-cpp
#pragma once
#include <optional>
#include <string>
#include <vector>
#include <ZXing/ReadBarcode.h>

namespace korbar {

struct Reading {
    ZXing::BarcodeFormat format;
    std::string text; // as the bars have it
    ZXing::Position position;
};

// In black and white, along its lines
std::optional<Reading> ReadBarcode(const ZXing::ImageView& image, const std::vector<ZXing::BarcodeFormat>& formats);

} // namespace korbar
