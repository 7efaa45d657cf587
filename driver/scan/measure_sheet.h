// A scan outside of any batch, only to learn how large a sheet is
#pragma once
#include "driver/scan/geometry/geometry_records.h"

class SDK_DRIVERC;

PageDimensions DetectCustomPageSize(SDK_DRIVERC& driver); // feeds one sheet, on the caller's thread; no setting changes
