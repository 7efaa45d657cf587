#pragma once

// The libraries that LoadLibraryA can find. Each stand-in registers itself at file level:
//     const bool registered = platform::RegisterLibrary(
//         {"korip.dll", platform::SharedFiles, {{"IpGetLastError", platform::Export(IpGetLastError)}}});

#include "platform/windows.h"

#include <string>
#include <vector>

namespace platform {

inline constexpr char SystemFolder[] = "C:\\Windows\\System32";
inline constexpr char SharedFiles[] = "C:\\Program Files\\Orvik Electronics\\Shared Files";

struct LibraryExport {
    std::string name;
    FARPROC function;
};

struct Library {
    std::string fileName, folder;
    std::vector<LibraryExport> exports;
    bool installed = true; // from the start; others wait for InstallLibrary (testing.h)
};

template <class Function> FARPROC Export(Function* function) { return reinterpret_cast<FARPROC>(function); }

bool RegisterLibrary(Library library);

} // namespace platform
