// What the dialogs share in which a user saves and deletes something under a name
#pragma once
#include "platform/windows.h"
#include <string>

class SDK_DRIVERC;

constexpr int LongestEntryName = 32;

std::string TidyEntryName(const std::string& typed); // cut to that length, then without blanks around it

// The text is translated already, the caption is not. None: the system's own.
void Warn(SDK_DRIVERC& driver, HWND owner, const std::string& text, const char* caption = nullptr);
bool Confirm(SDK_DRIVERC& driver, HWND owner, const std::string& question, const char* caption);
bool ConfirmDeletion(SDK_DRIVERC& driver, HWND owner, const std::string& name, const char* caption);
int RefuseName(SDK_DRIVERC& driver, const char* caption); // answers what keeps the dialog open

// A button that may have turned grey hands the focus to its neighbour, GW_HWNDNEXT or GW_HWNDPREV.
void PassFocusOn(SDK_DRIVERC& driver, HWND button, UINT neighbour);
