// A test that hangs says where
#pragma once
#include <string>

// Ends the process, with the name of the case, when it lives for too long. One at a time.
struct Watchdog {
    explicit Watchdog(const std::string& what);
    Watchdog(const Watchdog&) = delete;
    ~Watchdog();
};
