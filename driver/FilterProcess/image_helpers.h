// Images made from raw page data
#pragma once
#include "KorClassLib/bytes.h"
#include "KorClassLib/image_info.h"

// A height or line length of 0 follows from the size of the data; -4433 when it cannot
ImagePtr CreateImageInfo(ConstBytes data, long width, long sync, long height, long bits, long samples, long rgbOrder);
