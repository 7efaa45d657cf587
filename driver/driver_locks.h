// Take them in this order. No message box and no wait for the host while one is held.
#pragma once
#include "KorClassLib/critical_section.h"

struct DriverLocks {
    CCritSec m_csScanStop, m_csReadPanel, m_csPanelSettings, m_csPanelValue;
};
