// What a program holds of the system, for tests that look for leaks.
#pragma once
#include <cstddef>

namespace platform {

std::size_t OpenHandles();
std::size_t ReservedBytes();   // by VirtualAlloc
int AllocationsUntilFailure(); // what is left of the count of FailAllocation

} // namespace platform
