// A duplex scan whose sides come in one stream, line by line or byte by byte. No scan needs it: the models send each
// side for itself, and the first two do nothing then.
#pragma once
#include "sdklib/session/messages.h"
#include <utility>

class SDK_DRIVERC;

// Stores the back, and the front too where it is to be kept. Leaves the part to send.
void WritePageData(SDK_DRIVERC& driver, DataMsgPtr& data, bool last, bool keepsFront);
void KeepBackPage(SDK_DRIVERC& driver); // behind the front's last data: the back that came with it is the next page
// The modes 1 to 4: front, back, front and back, back and front
std::pair<DataMsgPtr, DataMsgPtr> SplitReadData(DataMsgPtr source, int duplexType, int frontBytes, int backBytes,
                                                int mode);
