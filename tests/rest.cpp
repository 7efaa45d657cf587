#include "tests/rest.h"
#include <filesystem>
#include <fstream>
#include <sstream>
#include <string>
#include <unistd.h>

// Where two looks are the same, none has run between them: the system counts how often each did.
void AwaitRest() {
    const auto look = [] {
        std::ostringstream threads;
        for (const auto& thread : std::filesystem::directory_iterator("/proc/self/task"))
            if (thread.path().filename() != std::to_string(gettid())) {
                std::ifstream status(thread.path() / "status");
                for (std::string line; std::getline(status, line);)
                    if (line.starts_with("State") || line.find("ctxt") != std::string::npos) threads << line;
            }
        return threads.str();
    };
    std::string before = look();
    for (int looks = 0; looks < 10'000; ++looks) {
        const std::string now = look();
        if (now == before && now.find("R (") == std::string::npos) return;
        before = now;
        usleep(100);
    }
}
