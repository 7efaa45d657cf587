// The operator panel on the screen. Its library is not bound: every answer is that of a system without it.
#pragma once
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"

class KorPanelC {
public:
    // Selector 0: state, low four bits 1 idle, 2 prescanned, 4 waits, 8 adjustment. Selector 1: buttons
    long GetState(long /*selector*/) const { return 0; }
    long SetState(long /*state*/, bool /*resend*/) { return 0; }
    long SetPanelMode(long value) { return NotifyPanel(23, value); }
    long SetBatchSep(long value) { return NotifyPanel(16, value); }
    long SetPaperWait(long value) { return NotifyPanel(18, value); }
    HWND GetWindowHandle(long /*kind*/) const { return nullptr; }
private:
    long NotifyPanel(long /*code*/, long /*value*/) { return PixError::Parameter; }
};
