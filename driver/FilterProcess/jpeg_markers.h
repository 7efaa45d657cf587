// What a JPEG stream tells in its markers
#pragma once
#include "KorClassLib/bytes.h"

bool JpegSof0Size(Bytes data, int width, int height); // writes the sizes above 0; false: no frame header
