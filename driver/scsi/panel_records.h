// The operator panel on the scanner, as it is read and written
#pragma once
#include "platform/makers/korpanel_values.h"

struct PanelReadRecord {
    int StartKey = 0, StopKey = 0, AE = 0, NPNegative = 0, NPPositive = 0, NPAuto = 0;
    int BorderNone = 0, BorderFraming = 0, BorderErase = 0, BorderMargin = 0;
    unsigned char Brightness = 0, AEIntensity = 0, NumberOfPages = 0;
    int Rotation = 0, NewFileKey = 0, CountOnlyKey = 0, MFKey = 0, StartLED = 0;
    unsigned PanelCounter = 0;
};
static_assert(sizeof(PanelReadRecord) == 68);

struct OperationPanelRecord {
    int PanelCounter = 0, StartLED = 0, StartKey = 0, StopKey = 0, NewFileKey = 0, CountOnlyKey = 0, MFKey = 0;
};
static_assert(sizeof(OperationPanelRecord) == 28);

// The panel as last read; fresh for a second
class PanelReadCache {
public:
    void Store(const PanelReadRecord& state);
    void Clear() { m_bValid = false; }
    const PanelReadRecord& GetStored() const { return m_State; }
    bool IsFresh();

private:
    PanelReadRecord m_State;
    unsigned m_dwStamp = 0;
    bool m_bValid = false;
};
