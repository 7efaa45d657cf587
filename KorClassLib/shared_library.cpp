#include "KorClassLib/shared_library.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/registry_key.h"
#include <atomic>

namespace {
constexpr char sharedFilesKey[] = "SOFTWARE\\Orvik Electronics Inc.\\Shared Files";
constexpr char systemKey[] = "SOFTWARE\\Microsoft\\Windows\\CurrentVersion";
constexpr const char* folders[] = {"\\Orvik Electronics\\", "\\Orvik Electronics\\Shared Files\\",
                                   "\\Orvik Electronics\\Help\\"};

std::atomic<SharedLibraryFailure> failureCallback;

HMODULE LoadSharedLibraryAt(const std::string& path) {
    const HMODULE module = LoadLibraryExA(path.c_str(), nullptr, 0);
    const SharedLibraryFailure report = failureCallback;
    if (module || !report) return module;
    const DWORD error = GetLastError();
    report(("Failed to load \"" + path + "\". Error " + std::to_string(error)).c_str());
    SetLastError(error); // the callback may have changed it
    return nullptr;
}
} // namespace

HMODULE LoadSharedLibrary(const std::string& name) {
    if (StrChrMB(name.c_str(), '\\')) return LoadSharedLibraryAt(name);

    const struct {
        const char *key, *value;
        std::string behind; // what follows the value's text in the path
    } places[] = {
        {sharedFilesKey, name.c_str(), ""},
        {sharedFilesKey, nullptr, "\\" + name},
        {systemKey, "ProgramFilesDir", folders[SharedFilesFolder] + name},
        {systemKey, "CommonFilesDir", folders[MakerFolder] + name},
    };
    for (const auto& place : places) {
        std::string path;
        if (ReadMachineString(place.key, place.value, path) != ERROR_SUCCESS) continue;
        if (const HMODULE module = LoadSharedLibraryAt(path + place.behind)) return module;
    }
    return LoadSharedLibraryAt(name);
}

SharedLibraryFailure SetSharedLibraryFailureCallback(SharedLibraryFailure callback) {
    return failureCallback.exchange(callback);
}

std::string GetSharedFolderPath(int kind) {
    std::string path;
    if (kind < MakerFolder || kind > HelpFolder || ReadMachineString(systemKey, "ProgramFilesDir", path) != 0)
        return {};
    return path + folders[kind];
}

int ReadMachineString(const std::string& key, const char* valueName, std::string& text) {
    CRegistryKey registry;
    DWORD disposition = 0;
    if (const int result = registry.Create(HKEY_LOCAL_MACHINE, key, &disposition, KEY_READ)) return result;
    if (disposition == REG_CREATED_NEW_KEY) return ERROR_PATH_NOT_FOUND;

    char value[MAX_PATH + 1] = ""; // one more: the text may be stored without its zero
    DWORD type = REG_NONE, size = MAX_PATH;
    const int result =
        RegQueryValueExA(registry.Get(), valueName, nullptr, &type, reinterpret_cast<BYTE*>(value), &size);
    if (result != ERROR_SUCCESS) return result;
    if (type != REG_SZ) return -1;
    text = value;
    return 0;
}

std::string GetUserFolderPath(const std::string& name) {
    using GetFolderPath = HRESULT (*)(HWND, int folder, HANDLE, DWORD, char* path);
    const HMODULE library = LoadLibraryA("SHFolder.dll");
    const auto getPath = FindFunction<GetFolderPath>(library, "SHGetFolderPathA");
    char path[MAX_PATH] = "";
    const bool found = getPath && getPath(nullptr, CSIDL_LOCAL_APPDATA, nullptr, 0, path) >= 0;
    if (library) FreeLibrary(library);
    if (!found) return {};
    std::string folder = path;
    CreateDirectoryA(folder.c_str(), nullptr);
    CreateDirectoryA((folder += "\\Orvik Electronics").c_str(), nullptr);
    CreateDirectoryA((folder += "\\" + name).c_str(), nullptr);
    return folder + "\\";
}

std::string GetTempFolder() {
    char path[MAX_PATH] = "";
    return GetTempPathA(sizeof path, path) < sizeof path ? path : "";
}

std::string GetModulePath(HMODULE module) {
    char path[MAX_PATH] = "";
    return GetModuleFileNameA(module, path, sizeof path) < sizeof path ? path : "";
}
