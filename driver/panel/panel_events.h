// What the panel library calls in the driver, from its own thread. No error leaves these functions.
#pragma once
#include "platform/makers/korpanel.h"
#include <string>

class SDKDriverBaseC;

int PanelCommandProc(void* driver, HWND window, PanelCommand command, WPARAM w, LPARAM l); // 0 or the code
int PanelTextProc(PanelTextRequest* request);                                              // 1: answered

// For a screen reader: "&Brightness :" becomes "Brightness (Alt+B)".
std::string BuildAccessibleCaption(SDKDriverBaseC* driver, const std::string& caption);
