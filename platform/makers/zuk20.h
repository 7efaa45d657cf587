// zuk20.dll tells which way the text of a page runs
#pragma once
#include "platform/makers/export_name.h"

namespace zuk20 {

inline constexpr char FileName[] = "zuk20.dll";

struct Page { // 1 bit a pixel, and a set bit is black; about 300 dpi
    const unsigned char* pixels;
    int lineBytes, width, height, resolution;
};
static_assert(sizeof(void*) != 4 || sizeof(Page) == 20);

// 0: recognised, and the text lies turned clockwise by 0, 90, 180 or 270 degrees
inline constexpr ExportName<int(const Page*, int* degrees)> OcrRecognizeDirection{"OcrRecognizeDirection"};

} // namespace zuk20
