// A barcode that was read
#pragma once
#include "KorClassLib/image_info.h"
#include <optional>
#include <string>

struct Barcode {
    int type = 0;
    std::optional<std::string> text; // none: the library gave one that cannot be read
    ImageArea place;                 // pixels of the page
};
