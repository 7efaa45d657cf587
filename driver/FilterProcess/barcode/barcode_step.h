// The last step of a page on the filter thread: its barcodes follow its data to the host, and go into the log file
#pragma once
#include "driver/FilterProcess/filter_parameter.h"

class CFilterParams;
class SDK_DRIVERC;

void FLTBarcode(SDK_DRIVERC& driver, const CImageInfo& page, const FilterParameter& parameter, CFilterParams* requests);
