// The maker's helper that catches a host's crashes
#pragma once
#include "platform/makers/export_name.h"

namespace tarnix {

inline constexpr char FileName[] = "tarnix.dll";

inline constexpr ExportName<int(int, int, int)> TxSetExceptionHandler{"TxSetExceptionHandler"};
// 0: two programs may use one scanner
inline constexpr ExportName<int()> TxIsMultiStartChecked{"TxIsMultiStartChecked"};

} // namespace tarnix

// For tests. The library is there after InstallLibrary(tarnix::FileName).
namespace platform {
bool HasExceptionHandler();
void AllowMultiStart();
} // namespace platform
