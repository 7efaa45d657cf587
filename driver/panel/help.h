// The driver's help file, and the page of it that belongs to each dialog
#pragma once
#include "platform/windows.h"
#include <string>

class SDK_DRIVERC;
enum class DialogId;

std::string FindHelpFile(const std::string& moduleName);         // in the user's language, or the nearest one
int GetHelpContext(DialogId dialog);                             // 0: it has no page of its own
void ShowHelp(SDK_DRIVERC& driver, HWND owner, DialogId dialog); // its page, or the index
int SDKHelpFunc(SDK_DRIVERC& driver, HWND button);               // the same for the latest of the open dialogs
void CloseHelp(SDK_DRIVERC& driver);
