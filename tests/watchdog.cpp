#include "tests/watchdog.h"
#include <csignal>
#include <cstdlib>
#include <unistd.h>

static std::string g_LastWords;

Watchdog::Watchdog(const std::string& what) {
    constexpr int Seconds = 120; // a slow machine is no hang
    g_LastWords = "\nhangs: " + what + "\n";
    std::signal(SIGALRM, [](int) {
        if (write(STDERR_FILENO, g_LastWords.data(), g_LastWords.size()) >= 0) std::abort();
    });
    alarm(Seconds);
}

Watchdog::~Watchdog() { alarm(0); }
