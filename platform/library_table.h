// The libraries that LoadLibraryA can find. They are no files: every set of drives has them, however old it is.
// Each stand-in registers itself at file level; several files may add exports to one library.
//     const bool Registered = platform::RegisterLibrary(
//         {korip::FileName, platform::SharedFiles, {platform::Export(korip::IpGetLastError, LastError)}});
#pragma once
#include "platform/makers/export_name.h"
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
    bool installed = true;      // from the start; others wait for InstallLibrary (testing.h)
    void (*attach)() = nullptr; // runs when the first user loads it
    void (*detach)() = nullptr; // and when the last one frees it
};

template <class Function> FARPROC Export(Function* function) { return reinterpret_cast<FARPROC>(function); }
template <class Function>
LibraryExport Export(ExportName<Function> name, typename ExportName<Function>::Pointer function) {
    return {name.name, Export(function)};
}

bool RegisterLibrary(Library library);

} // namespace platform
