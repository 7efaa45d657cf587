// The commands for a sheet that the scanner keeps or measures
#pragma once
#include "driver/scan/geometry/geometry_records.h"

class SDK_DRIVERC;

// Neither sends anything unless the sheet is re-sampled.
void ReScanSCSI_Scan(SDK_DRIVERC& driver, bool front); // RESCAN: the side is sent again, as its window says
void ReSamplingEnd(SDK_DRIVERC& driver, bool front);   // DISCARD: the scanner lets the side go

CHardPaperSize SCSI_SizeDetect(SDK_DRIVERC& driver); // with deskew, it reads the margins too
