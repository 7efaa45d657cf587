// The steps that a page goes through on its way to the host. Each takes the image over and gives it on, or a new one in
// its place. Null goes through all of them; the pipelines turn it into PixError::NoMemory.
#pragma once
#include "driver/FilterProcess/filter_context.h"
#include "driver/FilterProcess/filter_parameter.h"
#include "driver/FilterProcess/step_flags.h"

using FilterStep = ImagePtr(ImagePtr image, FilterParameter& parameter, FilterContext& context, int flags);

FilterStep FLTRowWindow; // cuts the page out of the scanned lines

FilterStep FLTGamma; // finds the exposure; the scanner has applied the curve

FilterStep FLTMedian; // smooths grey and colour

FilterStep FLTAddon; // prints the text into the image

FilterStep FLTPageSize; // straightens the page and gives it its size

FilterStep FLTImageMask; // paints the border

FilterStep FLTPageArea; // cuts the host's area out of the page, whose edges the steps before have needed

FilterStep FLTBinarize; // grey to 1 bit

FilterStep FLTBinFilter; // dots, notches, thin lines; the reverse image

FilterStep FLTRotate90;

FilterStep FLTFinish; // final width, packed lines

ImagePtr FLT12BitTo16BitB(ImagePtr image); // other depths pass

// For a step that answers any failure of its own with no image
void LogStepFailure(); // of the exception in hand
template <class Work> ImagePtr NullOnFailure(Work work) {
    try {
        return work();
    } catch (...) {
        LogStepFailure();
        return nullptr;
    }
}

// A new image, all 0, in lines of whole 4 bytes, with the resolution and polarity of another; bits 0: its depth too
ImagePtr NewImageLike(const CImageInfo& model, int width, int height, int bits = 0);
// The same picture at the top left of a white page that is at least so large
ImagePtr PadWhite(ImagePtr image, int width, int height);
// Leaves that area, which lies inside the image, in lines of a multiple of so many bytes
void CutTo(CImageInfo& image, const ImageArea& area, int alignment);
