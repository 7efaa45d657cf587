// The maker's library of texts for the hardware errors of all models
#pragma once
#include "platform/makers/export_name.h"

#include <string>

namespace kordrvrerr {

inline constexpr char FileName[] = "kordrvrerr.dll";

// Null: it has no text. A text lives as long as the library is loaded.
inline constexpr ExportName<const char*(const char* module, int error, int hardwareError, int)> KorGetMessage{
    "KorGetMessage"};

} // namespace kordrvrerr

namespace platform {
// For tests: installs the library, which then knows this text
void DescribeError(const std::string& module, int error, int hardwareError, const std::string& text);
} // namespace platform
