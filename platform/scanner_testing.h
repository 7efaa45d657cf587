// The scanners that the buses offer, for tests. What one scanner can be told and asked is in scanner.h.
// At first there is one TQ-7730X with an empty feeder at "SCSI 3" and no Still Image device.
#pragma once
#include <compare>
#include <string>

#include "platform/scanner/scanner.h"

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

// ---- SCSI: there are as many adapters as the scanners' addresses need. RemoveLibrary("wnaspi32.dll") takes all. ----
Scanner& TheScanner(); // at "SCSI 3"
Scanner& AddScanner(ScannerAddress address, std::string product = "TQ-7730X");
void RemoveScanner(ScannerAddress address);

struct AspiAdapter { // what each adapter tells about itself
    std::string identifier = "SIMULATED";
    unsigned alignmentMask = 3;
    unsigned largestTransfer = 0x10000; // a longer command fails
    unsigned pages = 17;
};
void SetAspiAdapters(AspiAdapter adapter);
unsigned AspiTimeout(); // seconds, as the host set it last

// The next ASPI command of this name never ends by itself. Unless it is stubborn, the host's abort ends it.
void HangCommand(std::string name, bool stubborn = false);
void FinishHungCommands(); // late, but successful; one that the host wanted to abort leaves the host's data alone

// ---- Still Image: its library is there as soon as a device is ----
// The connection is "STI - " and the last four characters of the internal name.
struct StillImageDevice {
    std::string internalName = "OrvikUsbScanner\\0001";
    std::string description = "ORVIK TQ-7730X USB";
    std::string product = "TQ-7730X";
    bool largeTransfers = true;   // 1 MiB a command
    unsigned largestTransfer = 0; // otherwise; 0: the device does not tell, and takes 64 KiB
    bool startedProgram = false;  // a key on it has started this program
};
Scanner& AddStillImageDevice(StillImageDevice device = {});
void RemoveStillImageDevices(); // pulls their plugs; whoever has one open gets no more answers
void FailCreateDevice(bool fail = true);
void FailLockDevice(bool fail = true);

} // namespace platform
