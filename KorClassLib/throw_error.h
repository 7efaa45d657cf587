// Every failure of the driver is an ISIS error code, thrown here as a plain int
#pragma once
#include <source_location>

[[noreturn]] void ThrowError(int code, std::source_location where = std::source_location::current());

// For catch (...) where the host or another thread must learn of any failure: the code of the exception in hand
int CaughtError();

// Told of every throw before it happens; null: nobody. The driver's log listens here.
void SetThrowLog(void (*write)(int code, const std::source_location& where));
