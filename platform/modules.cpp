#include "platform/module_exports.h"

namespace {
std::span<const platform::ModuleExport> g_exports;
std::span<const platform::ModuleString> g_strings;
}

namespace platform {
HMODULE DriverModule() { return reinterpret_cast<HMODULE>(0x10000000); }
void RegisterExports(std::span<const ModuleExport> exports) { g_exports = exports; }
void RegisterStrings(std::span<const ModuleString> strings) { g_strings = strings; }
}
