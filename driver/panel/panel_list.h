// The panels of this process. A callback names its driver by an address, which may be that of a driver that has ended;
// only this list tells, and it keeps the driver from ending while the callback runs.
#pragma once
#include "KorClassLib/scoped_value.h"
#include "sdklib/session/scan_session.h"

class KorPanelC;

namespace KorPanelList {
void Add(KorPanelC& panel);
void Remove(KorPanelC& panel); // waits for its callbacks
} // namespace KorPanelList

class PanelCallback { // lives while one runs
public:
    explicit PanelCallback(const void* driver);
    PanelCallback(const PanelCallback&) = delete;
    ~PanelCallback();

    int GetRefusal() const { return m_nRefusal; } // 0: it may run
    KorPanelC& GetPanel() const { return *m_pPanel; }

private:
    KorPanelC* m_pPanel = nullptr;
    int m_nRefusal = 0;
    const ScopedValue<bool, bool> m_Guest{ScanSession::t_bGuest, true};
};
