#include "KorClassLib/throw_error.h"
#include <atomic>

namespace {
std::atomic<void (*)(int, const std::source_location&)> throwLog;
}

void ThrowError(int code, std::source_location where) {
    if (const auto write = throwLog.load()) write(code, where);
    throw code;
}

void SetThrowLog(void (*write)(int code, const std::source_location& where)) { throwLog = write; }
