// Raw bytes become images and data messages
#pragma once
#include "KorClassLib/image_info.h"
#include "sdklib/session/messages.h"

class CLargeBuffer;

// The scanner's lines, with colour pixel by pixel. The first takes the message's memory over.
ImagePtr CreateImageInfoOnMessage(SDKMsgDataC& data, int width, int sync, int height, int bits, int samples);
ImagePtr ReadImageFromLargeBuffer(CLargeBuffer& page, int width, int sync, int height, int bits, int samples);

DataMsgPtr CreateSDKMsgDataC(size_t size); // the bytes are not cleared

// No scan needs this: it copies the data, whose lines may be longer or shorter than the image's. In planes (order 1), a
// sync or a height of 0 follows from the data's size. PixError::Software when one of the two stays unknown.
ImagePtr CreateImageInfo(ConstBytes data, int width, int sync, int height, int bits, int samples, int rgbOrder);
