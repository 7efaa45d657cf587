// Small services for the windows of the dialogs and of the panel
#pragma once
#include "platform/windows.h"
#include <string>

class SDKDriverBaseC;

std::string WindowText(HWND window);
bool HasDialogTemplate(const std::string& name);

// In "Enable~barcodearea" the part from the tilde on tells a translator which "Enable" is meant. No user sees it.
std::string WithoutContext(const std::string& text);
std::string TranslateLabel(SDKDriverBaseC& driver, const std::string& english);

bool IsWindowOptionOn(const char* key); // of [Options] in setscan.ini; on unless it is set to 0
void SetForegroundDialog(HWND window);

enum Arrow : int { ArrowLeft, ArrowRight, ArrowUp, ArrowDown };
void CreateArrowIcon(HWND dialog, int control, int arrow);
