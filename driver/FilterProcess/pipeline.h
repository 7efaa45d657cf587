// Runs the filter steps over a page, whole or block by block. A step that fails gives PixError::NoMemory.
#pragma once
#include "driver/FilterProcess/filter_context.h"
#include "driver/FilterProcess/filter_parameter.h"

class CLargeBuffer;
class SDKMsgDataC;

// Images of the scanner's data
ImagePtr CreateImageInfoFromMessage(SDKMsgDataC& data, const FilterParameter& parameter); // null without a line
ImagePtr CreateImageInfoFromBuffer(CLargeBuffer& page, const FilterParameter& parameter);
ImagePtr CreateWhiteLines(int lines, const FilterParameter& parameter); // as the scanner would have delivered them

ImagePtr PreFilterBlock(ImagePtr image, const FilterParameter& parameter); // polarity and depth, before either pipeline
// The block that reaches the page's length is the last; or one that says so
ImagePtr BlockFilterProcess(ImagePtr block, FilterParameter& parameter, FilterContext& context, bool isLast = false);
ImagePtr PageFilterProcess(ImagePtr page, FilterParameter& parameter, FilterContext& context);
ImagePtr JpegFilterProcess(ImagePtr page, FilterParameter& parameter, FilterContext& context); // of a decoded page
