// One dialog of the driver while it is open
#pragma once
#include "platform/windows.h"
#include <string>

class SDKDriverBaseC;

struct SDKDialogParamC {
    SDKDialogParamC(SDKDriverBaseC& owner, std::string dialog, bool modal)
        : driver(owner), name(std::move(dialog)), isModal(modal) {}
    SDKDialogParamC(const SDKDialogParamC&) = delete;
    ~SDKDialogParamC() {
        if (!isModal && IsWindow(window)) DestroyWindow(window);
    }
    SDKDriverBaseC& driver;
    const std::string name; // of its template, which also names its handlers
    const bool isModal;
    HWND window = nullptr, outerDialog = nullptr;
};

// Runs every dialog of the driver: calls the functions that the module exports for it
LRESULT SDKDialogFunc(HWND dialog, UINT message, WPARAM w, LPARAM l);
