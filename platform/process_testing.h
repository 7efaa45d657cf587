// For tests of code that starts a program and watches it. CommandLines and EndProcesses are in testing.h.
#pragma once
#include <string>

namespace platform {

std::string WorkingFolder(); // of the latest program
int CountTimers();           // of all threads
void FailNextTimer();

} // namespace platform
