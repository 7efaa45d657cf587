// The line in the driver's log that an owner writes before it lets a block of the heap go
#pragma once
#include "driver/log/driver_log.h"
#include <cstdint>
#include <source_location>

// `module` and `name` are what service staff search the log for. Without a block there is no line.
inline void TraceDelete(const char* module, const char* name, const void* block,
                        std::source_location where = std::source_location::current()) {
    if (!block) return;
    WriteDriverLogF("%s(%u) : delete %s 0x%08zx", module, static_cast<unsigned>(where.line()), name,
                    reinterpret_cast<uintptr_t>(block));
}
