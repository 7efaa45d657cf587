// What lvlib32 and Brindle_Ex share: black print is told from its paper, which may be shaded or coloured
#pragma once

namespace platform {

struct GreyLines {
    const unsigned char* pixels;
    int lineBytes, width, height;
};

// What is darker is black. Paper counts as 200 here, however dark it is.
struct PrintLevels {
    int any;     // areas and strokes
    int strokes; // also where they are faint
};

// The caller's lines get set bits for white. False: no memory.
bool ThresholdOnPaper(const GreyLines& page, unsigned char* bits, int lineBytes, PrintLevels levels);

} // namespace platform
