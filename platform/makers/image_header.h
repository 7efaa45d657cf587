// How an image is described to the maker's libraries
#pragma once

struct IMAGEINFO {
    unsigned dwHeaderSize = sizeof(IMAGEINFO);
    unsigned char* lpBuffer = nullptr; // top line first; the first bi-level pixel is a byte's highest bit
    int lXOffset = 0, lYOffset = 0;
    int lWidth = 0, lHeight = 0;
    int lSync = 0; // bytes a line, of one plane when there are planes
    unsigned dwBufferSize = 0;
    int lBps = 0;      // bits a sample: 1, 8 or 16
    int lSpp = 0;      // samples a pixel: 1 or 3
    int lRGBOrder = 0; // 1: each line holds its red, its green and its blue samples; else pixel by pixel
    int lXResolution = 0, lYResolution = 0;
};
static_assert(sizeof(void*) != 4 || sizeof(IMAGEINFO) == 52);
