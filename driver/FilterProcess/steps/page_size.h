// The parts of FLTPageSize
#pragma once
#include "driver/FilterProcess/steps/steps.h"

// Turns the paper upright and cuts it to the page's size. When no paper is found, the page goes on as without deskew.
FilterStep FLTSkewCorrection;
constexpr int GroundColumns = 3; // it adds them to a page whose paper fills the lines
// With automatic size: cuts the image down to the paper, and tells the record where that lay.
FilterStep FLTPreDetectPageSize;
constexpr int BorderIsMargin = 3; // the BorderMode with which it adds BoderMaginMM on each side

ImagePtr PadWithZeros(ImagePtr image, int height); // lines below it, up to that height
