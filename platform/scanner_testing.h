#pragma once

// The scanners that the buses offer, for tests. What one scanner can be told and asked is in scanner.h.
// At first there is one TQ-7730X with an empty feeder at "SCSI 3" and no Still Image device.

#include <string>

#include "platform/scanner.h"

namespace platform {

struct ScannerAddress {
    int adapter = 0;
    int target = 3;
    int unit = 0;

    auto operator<=>(const ScannerAddress&) const = default;
};

// Back to the first state; platform::Reset does it too. References to scanners end here.
// SCANNER_SHEETS in the environment names a folder of pictures for the feeder of the first scanner.
void ResetScanners();

Scanner& TheScanner(); // at "SCSI 3"
Scanner& AddScanner(ScannerAddress address, std::string product = "TQ-7730X");
void RemoveScanner(ScannerAddress address);

// A scanner at the USB port. The connection is "STI - " and the last four characters of the internal name.
struct StillImageDevice {
    std::string internalName = "OrvikUsbScanner\\0001";
    std::string description = "ORVIK TQ-7730X USB";
    std::string product = "TQ-7730X";
    bool largeTransfers = true; // 1 MiB a command
    unsigned largestTransfer = 0; // 0: unknown
};
Scanner& AddStillImageDevice(StillImageDevice device = {});
void FailCreateDevice(bool fail = true);
void FailLockDevice(bool fail = true);

// The next ASPI command of this name never ends by itself. Unless it is stubborn, the host's abort ends it.
void HangCommand(std::string name, bool stubborn = false);
void FinishHungCommands(); // late, but successful

} // namespace platform
