// A duplex scan whose sides come in one stream, line by line or byte by byte
#pragma once
#include "sdklib/session/messages.h"
#include <utility>

class SDK_DRIVERC;

// Stores the sides that are to be kept and leaves the part to send. Split mode 0 follows TagReadPage.
void WritePageData(SDK_DRIVERC& driver, DataMsgPtr& data, bool last, bool writeFront, bool writeBack,
                   int splitMode = 0);
// The modes 1 to 4: front, back, front and back, back and front
std::pair<DataMsgPtr, DataMsgPtr> SplitReadData(DataMsgPtr source, int duplexType, int frontBytes, int backBytes,
                                                int mode);
