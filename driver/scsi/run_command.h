// A command of a driver with all that goes round it: the process-wide lock, the trace, the timing of image data
#pragma once
#include "driver/scsi/command_statistics.h"
#include "driver/scsi/sti_device.h"

// PixError::NoMemory: no command or no data. The length of plain bytes with data is that of their operation code.
void RunCommand(StiDevice& device, ScsiRequest request, CCommandStatistics& statistics = CCommandStatistics::Get());
void ReadSense(const StiDevice& device, SDKCmdC& sense); // while the failed command has the lock
