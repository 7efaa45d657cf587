// Automatic page size. The scanner measures each sheet; the paper can then be looked for in the image of that area.
#pragma once
#include "driver/scan/geometry/geometry_records.h"
#include "KorClassLib/page_param_entry.h"

class CPageImageBuffer;
class SDK_DRIVERC;

bool IsSizeOpen(SDK_DRIVERC& driver);         // the size of the side in work has still to be found
bool IsSizeFound(SDK_DRIVERC& driver);        // it has been; never for a thread that does not scan
bool IsSizeFoundInImage(SDK_DRIVERC& driver); // not by the scanner alone
bool IsSizeFoundOnce(SDK_DRIVERC& driver);    // the first sheet's holds for the batch; no model offers that

// From an image of the kept side that has just been received in this form. By the scanner, the image stays in the
// buffer as its pPage; by the image, the side has to be scanned again.
void SizeDetect(SDK_DRIVERC& driver, const ImageRequest& form, CPageImageBuffer& page);
// Without re-sampling: reads the page itself into the front buffer, and leaves it there in its size
void SizeNotice(SDK_DRIVERC& driver);

AreaPixels GetDetectedSize(SDK_DRIVERC& driver); // asks the scanner and keeps nothing; no scan needs it
