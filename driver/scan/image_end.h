// The scanner says with a status that an image has ended. When that is lost, the driver reads on, into the next image.
#pragma once
#include "driver/scan/geometry/window_geometry.h"
#include "KorClassLib/bytes.h"

// Behind the first transfer: `code` is how this one ended
bool BeginsNextImage(const WindowFormat& image, int code, ConstBytes transfer);
// A scanner may send some lines more than were wanted.
bool HoldsNextImage(int lines, int wanted, int resolution);
bool HoldsNextImage(const WindowFormat& image, int lines);
