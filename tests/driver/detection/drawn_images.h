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

inline ImagePtr GreyImage(const DrawnSide& side) {
    const platform::Bitmap& picture = side.Picture();
    auto image = std::make_unique<CImageInfo>(picture.width, picture.width, picture.height, 8, 1, 0);
    std::ranges::copy(picture.pixels, image->GetBuffer());
    image->SetResolution(DrawnSide::Dpi, DrawnSide::Dpi);
    return image;
}

struct OnFreshMachine : testing::Test {
    OnFreshMachine() { platform::Reset(); }
};
