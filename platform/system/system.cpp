// The system's versions and the programs it starts.
#include "platform/process_testing.h"
#include "platform/reset.h"
#include "platform/system/waits.h"
#include "platform/testing.h"

#include <algorithm>
#include <cstdio>
#include <cstring>

namespace {

struct Process : platform::Object {
    DWORD exitCode = STILL_ACTIVE;
    bool IsSignalled() const override { return exitCode != STILL_ACTIVE; }
};

struct System {
    DWORD major = 5, minor = 0, family = VER_PLATFORM_WIN32_NT;
    WORD aspiMajor = 4, aspiMinor = 60;
    std::vector<std::string> commandLines;
    std::string workingFolder;
    std::vector<std::shared_ptr<Process>> processes;
};

System& TheSystem() {
    static System& system = *new System;
    return system;
}

// What a version resource holds, as far as anybody asks.
struct VersionData {
    VS_FIXEDFILEINFO fixed;
    WORD translation[2];
    char text[16];
};

// Without quotes a program's name may hold blanks: each of them may be its end.
bool ProgramExists(const std::string& commandLine) {
    std::error_code ignored;
    const auto exists = [&](const std::string& name) {
        return std::filesystem::is_regular_file(platform::HostPath(name), ignored) ||
               std::filesystem::is_regular_file(platform::HostPath(name + ".exe"), ignored);
    };
    if (commandLine.starts_with('"')) return exists(commandLine.substr(1, commandLine.find('"', 1) - 1));
    for (std::size_t end = 0; end != commandLine.npos;) {
        end = commandLine.find(' ', end + 1);
        if (exists(commandLine.substr(0, end))) return true;
    }
    return false;
}

} // namespace

namespace platform {

void ResetSystem() { TheSystem() = {}; }

void SetWindowsVersion(DWORD major, DWORD minor, DWORD family) {
    System& system = TheSystem();
    system.major = major;
    system.minor = minor;
    system.family = family;
}

void SetAspiVersion(WORD major, WORD minor) {
    TheSystem().aspiMajor = major;
    TheSystem().aspiMinor = minor;
}

std::vector<std::string> CommandLines() {
    const auto guard = LockWaits();
    return TheSystem().commandLines;
}

std::string WorkingFolder() {
    const auto guard = LockWaits();
    return TheSystem().workingFolder;
}

void EndProcesses(DWORD exitCode) {
    const auto guard = LockWaits();
    for (const auto& process : TheSystem().processes) process->exitCode = exitCode;
    TheSystem().processes.clear();
    WakeAll();
}

} // namespace platform

BOOL GetVersionExA(OSVERSIONINFOA* version) {
    const System& system = TheSystem();
    version->dwMajorVersion = system.major;
    version->dwMinorVersion = system.minor;
    version->dwBuildNumber = 2195;
    version->dwPlatformId = system.family;
    version->szCSDVersion[0] = 0;
    return TRUE;
}

DWORD GetFileVersionInfoSizeA(LPCSTR file, DWORD* reserved) {
    if (reserved) *reserved = 0;
    const std::string_view path = file;
    if (lstrcmpiA(file + path.rfind('\\') + 1, "wnaspi32.dll") == 0) return sizeof(VersionData);
    SetLastError(ERROR_FILE_NOT_FOUND);
    return 0;
}

BOOL GetFileVersionInfoA(LPCSTR file, DWORD, DWORD size, void* data) {
    const System& system = TheSystem();
    VersionData version{{0xFEEF04BD, 0x10000}, {1033, 1252}, {}};
    version.fixed.dwFileVersionMS = version.fixed.dwProductVersionMS = DWORD{system.aspiMajor} << 16 | system.aspiMinor;
    std::snprintf(version.text, sizeof version.text, "%u.%02u", system.aspiMajor, system.aspiMinor);
    if (!GetFileVersionInfoSizeA(file, nullptr)) return FALSE;
    std::memcpy(data, &version, std::min<std::size_t>(size, sizeof version));
    return TRUE;
}

BOOL VerQueryValueA(const void* data, LPCSTR path, void** value, UINT* size) {
    auto& version = *const_cast<VersionData*>(static_cast<const VersionData*>(data));
    const struct {
        const char* path;
        void* value;
        UINT size;
    } values[] = {
        {"\\", &version.fixed, sizeof version.fixed},
        {"\\VarFileInfo\\Translation", version.translation, sizeof version.translation},
        {"\\StringFileInfo\\040904E4\\FileVersion", version.text, static_cast<UINT>(std::strlen(version.text) + 1)},
    };
    for (const auto& each : values) {
        if (lstrcmpiA(each.path, path) != 0) continue;
        *value = each.value;
        *size = each.size;
        return TRUE;
    }
    return FALSE;
}

BOOL CreateProcessA(LPCSTR program, LPSTR commandLine, void*, void*, BOOL, DWORD, void*, LPCSTR folder, STARTUPINFOA*,
                    PROCESS_INFORMATION* information) {
    if (!ProgramExists(program ? "\"" + std::string(program) + "\"" : commandLine)) {
        SetLastError(ERROR_FILE_NOT_FOUND);
        return FALSE;
    }
    const auto process = std::make_shared<Process>();
    {
        const auto guard = platform::LockWaits();
        TheSystem().commandLines.push_back(commandLine ? commandLine : program);
        TheSystem().workingFolder = folder ? folder : "";
        TheSystem().processes.push_back(process);
    }
    *information = {platform::AddHandle(process), platform::AddHandle(process), 0x1000, 0x1004};
    return TRUE;
}

BOOL GetExitCodeProcess(HANDLE handle, DWORD* code) {
    const auto process = platform::Find<Process>(handle);
    if (!process) return FALSE;
    const auto guard = platform::LockWaits();
    *code = process->exitCode;
    return TRUE;
}
