// Two pages as one image, like an open book. No model offers that.
#pragma once
#include "KorClassLib/image_info.h"

struct FilterContext;

// Joins the two; where one is null, the other is the answer. Lines end on a byte, or else on a multiple of 4 bytes.
// Throws PixError::Software unless both have the same form, with 1 or 8 bits a sample.
ImagePtr CheckEdgeStrips(ImagePtr left, ImagePtr right, bool byteAligned, const FilterContext& context);
