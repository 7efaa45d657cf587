// Take them in this order. No message box and no wait for the host while one is held.
#pragma once
#include "KorClassLib/critical_section.h"

// Between the host's thread, the scan thread and the panel's
struct DriverLocks {
    CCritSec m_csScanStop;      // a stop does not meet the end of the batch
    CCritSec m_csReadPanel;     // the scanner's panel is not read while a settings file is
    CCritSec m_csPanelSettings; // settings on their way between the panel on the screen and the scan
    CCritSec m_csPanelValue;    // from reading the scanner's panel to sending it back
};
