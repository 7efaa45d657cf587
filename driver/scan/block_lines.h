// Work on the lines of a block of image data, in place. No scanner of this driver sends blocks that need it.
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "driver/scan/scan_records.h"
#include "sdklib/session/messages.h"

// The area counts bytes and lines; it is packed into the destination, or without one to the start of the source.
// False: it does not lie inside the source, and nothing was copied.
bool CopyImageRect(Bytes source, int stride, const AreaPixels& area, Bytes destination = {});
void CropBufferLines(SDKMsgDataC& data, const TranStatus& status, int width); // to that many bytes, in whole 4
void ConvertSampleData(SDKMsgDataC& data);                                    // 10 bits in 2 bytes become 8 in one
