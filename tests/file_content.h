#pragma once
#include "platform/testing.h"
#include <fstream>

// What stands in a file of the driver's world; empty: there is none
inline std::string FileContent(const char* path) {
    std::ifstream file(platform::HostPath(path), std::ios::binary);
    return {std::istreambuf_iterator(file), {}};
}
