// The connection to the scanner, with the answers that belong to the driver
#pragma once
#include "driver/scsi/command_layout.h"
#include "sdklib/device_base.h"

class DriverDevice : public SDKDeviceBaseC {};

