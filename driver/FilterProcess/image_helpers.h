// Images and messages made from raw page data
#pragma once
#include "KorClassLib/image_info.h"
#include "sdklib/messages.h"

ImagePtr CreateImageInfo(ConstBytes data, long width, long sync, long height, long bits, long samples, long rgbOrder);
DataMsgPtr CreateSDKMsgDataC(long size);
int GetFilterIndex(unsigned long filterThreadId); // 0: this is the filter thread
