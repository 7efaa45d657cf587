// Drawn sheets as the detectors get them
#pragma once
#include "KorClassLib/image_info.h"
#include "platform/testing.h"
#include "tests/drawn_sheets.h"
#include <gmock/gmock.h>

inline ImagePtr BiLevelImage(const DrawnSide& side) {
    const int width = side.Picture().width;
    auto image = std::make_unique<CImageInfo>(width, (width + 7) / 8, side.Picture().height, 1, 1, 0);
    std::ranges::copy(side.Bits(), image->GetBuffer());
    image->SetResolution(DrawnSide::Dpi, DrawnSide::Dpi);
    image->SetPolarity(true);
    return image;
}

inline ImagePtr GreyImage(const DrawnSide& side, int samples = 1) { // 3: in the form of colour
    const platform::Bitmap& picture = side.Picture();
    auto image = std::make_unique<CImageInfo>(picture.width, picture.width * samples, picture.height, 8, samples, 0);
    unsigned char* pixel = image->GetBuffer();
    for (const unsigned char grey : picture.pixels) pixel = std::fill_n(pixel, samples, grey);
    image->SetResolution(DrawnSide::Dpi, DrawnSide::Dpi);
    return image;
}

struct OnFreshMachine : testing::Test {
    OnFreshMachine() { platform::Reset(); }
};
