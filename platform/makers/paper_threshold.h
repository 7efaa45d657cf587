// What lvlib32 and Brindle_Ex share: a grey page goes through one of Leptonica's methods that follow the paper's shade
#pragma once
#include "platform/makers/leptonica.h"
#include <functional>

namespace platform {

struct GreyLines {
    const unsigned char* pixels;
    int lineBytes, width, height;
};

// The method answers a new image with set bits for black; the caller's lines get set bits for white.
// False: no memory.
bool ThresholdOnPaper(const GreyLines& page, unsigned char* bits, int lineBytes,
                      const std::function<PIX*(PIX*)>& method);

} // namespace platform
