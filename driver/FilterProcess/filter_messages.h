// Messages of the filter thread: the marks that a page may bring, and image data in small portions
#pragma once
#include "KorClassLib/image_info.h"
#include "sdklib/session/messages.h"

class SDK_DRIVERC;

// The bytes as they are, into m_qExtra; PixError::Software while the driver ends
void SendData(SDK_DRIVERC& driver, DataMsgPtr data); // in one piece
void SendImageData8K(SDK_DRIVERC& driver, const CImageInfo& image);
void SendImageData64K(SDK_DRIVERC& driver, const SDKMsgDataC& data);

bool IsProcessThisPageMessage(const SDKMsgC& message); // the page is to go through the steps
bool IsJobSepDetectedMessage(const SDKMsgC& message);  // it is a separator sheet
