// Long runs of a test are asked for in the environment.
#pragma once
#include <cstdlib>
#include <string>

inline int NumberFromEnvironment(const char* name, int otherwise) {
    const char* const text = std::getenv(name);
    return text ? std::stoi(text) : otherwise;
}
