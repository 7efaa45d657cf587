// The operator panel on the screen. Its library is not bound: every answer is that of a system without it.
#pragma once
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"

class KorPanelC {
public:
    // Selector 0: state, low four bits 1 idle, 2 prescanned, 4 waits, 8 adjustment. Selector 1: buttons
    int GetState(int /*selector*/) const { return 0; }
    int SetState(int /*state*/, bool /*resend*/) { return 0; }
    int SetPanelMode(int value) { return NotifyPanel(23, value); }
    int SetBatchSep(int value) { return NotifyPanel(16, value); }
    int SetPaperWait(int value) { return NotifyPanel(18, value); }
    HWND GetWindowHandle(int /*kind*/) const { return nullptr; }

private:
    int NotifyPanel(int /*code*/, int /*value*/) { return PixError::Parameter; }
};
