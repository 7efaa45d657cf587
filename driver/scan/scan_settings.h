// The settings that decide what the scanner sends of a page, and what must be known of it
#pragma once
#include "driver/scan/scan_records.h"

class SDK_DRIVERC;

ImageParameterRecord GetImageParameters(SDK_DRIVERC& driver); // as this thread sees them
