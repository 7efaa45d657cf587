// What a host asks of the settings when it opens a dialog
#pragma once

namespace DialogFlag {
enum : unsigned {
    BiLevelOnly = 0x1,
    StandardFormats = 0x10,
    SetupOnly = 0x20, // nothing is scanned from this dialog
    Palettes = 0x40
};
}

struct DialogLimits {
    bool isOpen = false;  // any dialog
    bool isModal = false; // the host waits in the set, more or area dialog
    unsigned flags = 0;   // of the latest one

    bool Asks(unsigned flag) const { return flags & flag; }
    bool ModalAsks(unsigned flag) const { return isModal && Asks(flag); }
};
