// Pages that the scanner has compressed itself
#pragma once
#include "sdklib/session/messages.h"

class FilterParameter;
struct FilterContext;

// The page as one JFIF stream. Only a page that needs work is decoded, taken through the steps and encoded again.
// PixError::Software: no JPEG stream; PixError::NoMemory also when it cannot be decoded.
DataMsgPtr JpegDataToImage(SDKMsgDataListC& data, FilterParameter& parameter, FilterContext& context);

// A page that nobody scanned, for a host that expects JPEG
DataMsgPtr CreateJpegPageMsg(int width, int height, int bits, int samples);
