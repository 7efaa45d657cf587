// What the scanner's sense data mean for the driver
#pragma once
#include "driver/scsi/command_set.h"
#include "KorClassLib/throw_error.h"

struct SenseMeaning {
    int code;        // the ISIS error
    bool losesPages; // what was read of the sheet is of no use
};
SenseMeaning DecodeSense(const Command<SenseData>& sense);
