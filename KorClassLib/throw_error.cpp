#include "KorClassLib/throw_error.h"
#include <atomic>
#include <new>

namespace {
std::atomic<void (*)(int, const std::source_location&)> throwLog;
}

void ThrowError(int code, std::source_location where) {
    if (const auto write = throwLog.load()) write(code, where);
    throw code;
}

int CaughtError() {
    try {
        throw;
    } catch (int code) {
        return code;
    } catch (const std::bad_alloc&) {
        return PixError::NoMemory;
    } catch (...) {
        return PixError::Software;
    }
}

void SetThrowLog(void (*write)(int code, const std::source_location& where)) { throwLog = write; }
