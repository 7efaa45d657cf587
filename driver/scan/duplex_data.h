// A duplex scan whose sides come in one stream, line by line or byte by byte
#pragma once
#include "sdklib/session/messages.h"
#include <utility>

class SDK_DRIVERC;

// Stores the back, and the front too where it is to be kept. Leaves the part to send.
void WritePageData(SDK_DRIVERC& driver, DataMsgPtr& data, bool last, bool keepsFront);
// The modes 1 to 4: front, back, front and back, back and front
std::pair<DataMsgPtr, DataMsgPtr> SplitReadData(DataMsgPtr source, int duplexType, int frontBytes, int backBytes,
                                                int mode);
