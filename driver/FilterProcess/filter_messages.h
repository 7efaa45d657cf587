// Messages of the filter thread: what a page is told before its data, and its finished image for the host
#pragma once
#include "KorClassLib/image_info.h"
#include "sdklib/session/messages.h"

class FilterParameter;
class SDK_DRIVERC;

bool IsProcessThisPageMessage(const SDKMsgC& message);                  // the page is to go through the steps
bool HandleFilterMessage(SDKMsgC& message, FilterParameter& parameter); // true: all of it is stored there

// Into m_qExtra; PixError::Software while the driver ends
void SendImageParameter(SDK_DRIVERC& driver, const FilterParameter& parameter);
void SendImageData1M(SDK_DRIVERC& driver, ImagePtr image, const FilterParameter& parameter); // null: nothing
void SendData(SDK_DRIVERC& driver, DataMsgPtr data); // the bytes as they are, in one piece

// The same in portions; no scan needs these two
void SendImageData8K(SDK_DRIVERC& driver, const CImageInfo& image);
void SendImageData64K(SDK_DRIVERC& driver, const SDKMsgDataC& data);
