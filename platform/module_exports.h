#pragma once

// What the driver module tells the system about itself while it loads: its exported functions and its strings.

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

// The module's handle: GetModuleFileNameA, GetProcAddress and LoadStringA take it. It is known before the module
// registers anything, and it stays the same.
HMODULE DriverModule();

// Each call replaces what the call before it registered. The tables must live as long as the module.
void RegisterExports(std::span<const ModuleExport> exports);
void RegisterStrings(std::span<const ModuleString> strings);

} // namespace platform
