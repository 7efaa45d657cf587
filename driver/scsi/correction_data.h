// What the driver would need to correct an image itself. No scan fills these: the scanners correct their own images.
#pragma once
#include "KorClassLib/rational.h"
#include <array>
#include <vector>

struct ShadingData {
    // Emphasis and enhancement have the types that follow; no model has data for them.
    enum Type { Black, Gray, ColorR, ColorG, ColorB, DropOutR, DropOutG, DropOutB, Types = 19 };

    std::array<std::vector<unsigned char>, Types> lines; // two bytes a sample; empty: no data
    int lineLength = 0;                                  // samples
    Rational resolution;
};

struct GammaData { // of one side: a byte for each level; empty: no table
    std::vector<unsigned char> pbGammaColorBinary, pbGammaColorGray;
    std::vector<unsigned char> pbGammaColorRed, pbGammaColorGreen, pbGammaColorBlue;
};
