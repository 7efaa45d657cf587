// What the driver module tells the system about itself while it loads: its exported functions, dialogs and strings.
#pragma once
#include "platform/windows.h"

#include <span>

namespace platform {

struct ModuleExport {
    const char* name;
    int ordinal;
    FARPROC function;
};

struct ModuleString {
    UINT id;
    const char* text;
};

// A dialog's template. Places and sizes are in dialog units; nothing is drawn, so most templates give none.
struct DialogPlace {
    int x = 0, y = 0, width = 0, height = 0;
};
struct DialogItem {
    const char* type = nullptr; // its window class
    int id = 0;
    const char* caption = nullptr;
    DialogPlace place{};
    bool hidden = false;
};
struct DialogTemplate {
    const char *name, *caption;
    std::span<const DialogItem> items; // in the order of the tab key
    SIZE size{};
};

// The module's handle: GetModuleFileNameA, GetProcAddress and LoadStringA take it. It is known before the module
// registers anything, and it stays the same.
HMODULE DriverModule();

// Each call replaces what the call before it registered. The tables must live as long as the module.
void RegisterExports(std::span<const ModuleExport> exports);
void RegisterDialogs(std::span<const DialogTemplate> dialogs);
void RegisterStrings(std::span<const ModuleString> strings);

} // namespace platform
