// The operator panel on the screen. Its library is not bound: every answer is that of a system without it.
#pragma once
#include "KorClassLib/throw_error.h"
#include "platform/makers/korpanel_values.h"
#include "platform/windows.h"

class KorPanelC {
public:
    HWND GetWindowHandle() const { return nullptr; }
    bool SetState(PanelPhase, bool /*resend*/) { return false; }
    PanelPhase GetPhase() const { return PanelPhase::None; }
    int GetState() const { return 0; }
    int GetButtons() const { return 0; }
    void SetBatchSep(int) {}
    void SetPaperWait(bool) {}
    void SetPanelMode(int) {}
};
