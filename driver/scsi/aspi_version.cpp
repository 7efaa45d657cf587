#include "driver/scsi/aspi_version.h"
#include "driver/scsi/aspi_device.h"
#include "KorClassLib/shared_library.h"
#include <cstdio>

static std::vector<BYTE> ReadVersionResource(const std::string& file) {
    DWORD reserved = 0;
    std::vector<BYTE> resource(GetFileVersionInfoSizeA(file.c_str(), &reserved));
    if (!resource.empty() &&
        !GetFileVersionInfoA(file.c_str(), 0, static_cast<DWORD>(resource.size()), resource.data()))
        resource.clear();
    return resource;
}

bool GetFileVersionString(const std::string& file, const std::string& valueName, std::string& text) {
    const std::vector<BYTE> resource = ReadVersionResource(file);
    void* value = nullptr;
    UINT size = 0;
    if (resource.empty() || !VerQueryValueA(resource.data(), "\\VarFileInfo\\Translation", &value, &size)) return false;
    const WORD* const translation = static_cast<const WORD*>(value); // language, code page
    char folder[32];
    if (size < 2 * sizeof *translation) return false;
    std::snprintf(folder, sizeof folder, "\\StringFileInfo\\%04x%04x\\", translation[0], translation[1]);
    if (!VerQueryValueA(resource.data(), (folder + valueName).c_str(), &value, &size)) return false;
    text.assign(static_cast<const char*>(value), size);
    text.resize(std::min(text.size(), text.find('\0')));
    return true;
}

bool GetAspiVersion(std::string& version) {
    const HMODULE library = LoadLibraryA(AspiDevice::LibraryName);
    if (!library) return false;
    const bool found = GetFileVersionString(GetModulePath(library), "FileVersion", version);
    FreeLibrary(library);
    return found;
}

unsigned GetAspiFileVersion() {
    const std::vector<BYTE> resource = ReadVersionResource(AspiDevice::LibraryName);
    void* value = nullptr;
    UINT size = 0;
    if (resource.empty() || !VerQueryValueA(resource.data(), "\\", &value, &size) || size < sizeof(VS_FIXEDFILEINFO))
        return 0;
    return static_cast<const VS_FIXEDFILEINFO*>(value)->dwFileVersionMS;
}
