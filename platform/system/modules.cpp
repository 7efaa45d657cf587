// Loading libraries, and the exports and resources of the driver module.
#include "platform/module_exports.h"
#include "platform/reset.h"
#include "platform/system/waits.h"
#include "platform/testing.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <mutex>
#include <strings.h>

namespace {

using platform::Library;

const HMODULE HostProgram = reinterpret_cast<HMODULE>(0x00400000);
const HMODULE Driver = reinterpret_cast<HMODULE>(0x10000000);
constexpr char DriverPath[] = "C:\\Windows\\pixtran\\TQ7730X.pxn";
constexpr char HostFolder[] = "C:\\Program Files\\Host\\";

std::span<const platform::ModuleExport> g_DriverExports;
std::span<const platform::DialogTemplate> g_DriverDialogs;
std::span<const platform::ModuleString> g_DriverStrings;

// A loaded library keeps its handle, also when a test removes it.
struct Module {
    Library library;
    int loads = 0;

    HMODULE Handle() { return reinterpret_cast<HMODULE>(this); }
    std::string Path() const { return library.folder + "\\" + library.fileName; }
};

struct Modules {
    std::recursive_mutex lock;
    std::vector<Library> registered;
    std::vector<std::unique_ptr<Module>> all;

    Module* Find(HMODULE handle) {
        for (const auto& module : all)
            if (module->Handle() == handle && module->loads > 0) return module.get();
        SetLastError(ERROR_INVALID_HANDLE);
        return nullptr;
    }
    Module* FindFile(std::string_view fileName) {
        for (const auto& module : all)
            if (module->library.installed && IsSame(module->library.fileName, fileName)) return module.get();
        return nullptr;
    }
    static bool IsSame(std::string_view left, std::string_view right) {
        return left.size() == right.size() && strncasecmp(left.data(), right.data(), left.size()) == 0;
    }
};

Modules& AllModules() {
    static Modules& modules = *new Modules;
    return modules;
}

// A bare name is looked for in the system folder only, never in the folder that the host works in.
Module* FindInstalled(std::string path) {
    if (path.find('\\') == path.npos) path = std::string(platform::SystemFolder) + "\\" + path;
    if (path.find('.', path.rfind('\\')) == path.npos) path += ".dll";
    for (const auto& module : AllModules().all)
        if (module->library.installed && Modules::IsSame(module->Path(), path)) return module.get();
    return nullptr;
}

FARPROC FindDriverExport(LPCSTR name) {
    const auto ordinal = reinterpret_cast<std::uintptr_t>(name);
    for (const platform::ModuleExport& each : g_DriverExports)
        if (ordinal <= 0xFFFF ? each.ordinal == static_cast<int>(ordinal) : std::strcmp(each.name, name) == 0)
            return each.function;
    return nullptr;
}

HRESULT LocalApplicationData(HWND, int folder, HANDLE, DWORD, LPSTR path) {
    if (folder != CSIDL_LOCAL_APPDATA) return E_FAIL;
    lstrcpyA(path, "C:\\Documents and Settings\\User\\Local Settings\\Application Data");
    return S_OK;
}

[[maybe_unused]] const bool ShellFolders = platform::RegisterLibrary(
    {"SHFolder.dll", platform::SystemFolder, {{"SHGetFolderPathA", platform::Export(LocalApplicationData)}}});

} // namespace

namespace platform {

HMODULE DriverModule() { return Driver; }
void RegisterExports(std::span<const ModuleExport> exports) { g_DriverExports = exports; }
void RegisterDialogs(std::span<const DialogTemplate> dialogs) { g_DriverDialogs = dialogs; }
void RegisterStrings(std::span<const ModuleString> strings) { g_DriverStrings = strings; }

bool RegisterLibrary(Library library) {
    Modules& modules = AllModules();
    const std::lock_guard guard(modules.lock);
    const auto known = std::ranges::find_if(
        modules.registered, [&](const Library& each) { return Modules::IsSame(each.fileName, library.fileName); });
    if (known == modules.registered.end())
        modules.registered.push_back(std::move(library));
    else
        known->exports.insert(known->exports.end(), library.exports.begin(), library.exports.end());
    ResetModules(); // the program has not begun: nothing is loaded
    return true;
}

void ResetModules() {
    Modules& modules = AllModules();
    const std::lock_guard guard(modules.lock);
    modules.all.clear();
    for (const Library& library : modules.registered) modules.all.push_back(std::make_unique<Module>(Module{library}));
}

void InstallLibrary(std::string_view fileName) {
    const std::lock_guard guard(AllModules().lock);
    for (const auto& module : AllModules().all)
        if (Modules::IsSame(module->library.fileName, fileName)) module->library.installed = true;
}

void InstallLibrary(Library library) {
    RemoveLibrary(library.fileName);
    const std::lock_guard guard(AllModules().lock);
    AllModules().all.push_back(std::make_unique<Module>(Module{std::move(library)}));
}

void RemoveLibrary(std::string_view fileName) {
    const std::lock_guard guard(AllModules().lock);
    while (Module* const module = AllModules().FindFile(fileName)) module->library.installed = false;
}

void RemoveExport(std::string_view fileName, std::string_view name) {
    const std::lock_guard guard(AllModules().lock);
    if (Module* const module = AllModules().FindFile(fileName))
        std::erase_if(module->library.exports, [=](const LibraryExport& each) { return each.name == name; });
}

void ReplaceExport(std::string_view fileName, std::string_view name, FARPROC function) {
    RemoveExport(fileName, name);
    const std::lock_guard guard(AllModules().lock);
    if (Module* const module = AllModules().FindFile(fileName))
        module->library.exports.push_back({std::string(name), function});
}

} // namespace platform

HMODULE LoadLibraryExA(LPCSTR name, HANDLE, DWORD) {
    const std::lock_guard guard(AllModules().lock);
    Module* const module = FindInstalled(name);
    if (!module) {
        SetLastError(ERROR_MOD_NOT_FOUND);
        return nullptr;
    }
    if (module->loads++ == 0 && module->library.attach) module->library.attach();
    return module->Handle();
}

HMODULE LoadLibraryA(LPCSTR name) { return LoadLibraryExA(name, nullptr, 0); }

BOOL FreeLibrary(HMODULE handle) {
    const std::lock_guard guard(AllModules().lock);
    Module* const module = AllModules().Find(handle);
    if (module && --module->loads == 0 && module->library.detach) module->library.detach();
    return module != nullptr;
}

HMODULE GetModuleHandleA(LPCSTR name) {
    if (!name) return HostProgram;
    const std::string_view path = name, fileName = path.substr(path.rfind('\\') + 1);
    if (Modules::IsSame(fileName, "TQ7730X.pxn")) return Driver;
    const std::lock_guard guard(AllModules().lock);
    for (const auto& module : AllModules().all) {
        const std::string& file = module->library.fileName;
        if (module->loads > 0 &&
            (Modules::IsSame(file, fileName) || Modules::IsSame(file, std::string(fileName) + ".dll")))
            return module->Handle();
    }
    SetLastError(ERROR_MOD_NOT_FOUND);
    return nullptr;
}

DWORD GetModuleFileNameA(HMODULE handle, LPSTR path, DWORD size) {
    // The driver keeps some settings for each host program.
    std::string name = handle == Driver ? DriverPath : HostFolder + std::string(program_invocation_short_name) + ".exe";
    if (handle && handle != Driver && handle != HostProgram) {
        const std::lock_guard guard(AllModules().lock);
        const Module* const module = AllModules().Find(handle);
        if (!module) return 0;
        name = module->Path();
    }
    lstrcpynA(path, name.c_str(), size);
    if (name.size() < size) return name.size();
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return size;
}

FARPROC GetProcAddress(HMODULE handle, LPCSTR name) {
    FARPROC function = nullptr;
    if (handle == Driver) {
        function = FindDriverExport(name);
    } else {
        const std::lock_guard guard(AllModules().lock);
        const Module* const module = AllModules().Find(handle);
        if (!module) return nullptr;
        for (const platform::LibraryExport& each : module->library.exports)
            if (each.name == name) function = each.function;
    }
    if (!function) SetLastError(ERROR_PROC_NOT_FOUND);
    return function;
}

int LoadStringA(HINSTANCE module, UINT id, LPSTR text, int size) {
    if (module != Driver || size <= 0) return 0;
    for (const platform::ModuleString& each : g_DriverStrings) {
        if (each.id != id) continue;
        lstrcpynA(text, each.text, size);
        return lstrlenA(text);
    }
    SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return 0;
}

HRSRC FindResourceExA(HMODULE module, LPCSTR type, LPCSTR name, WORD) {
    if (module == Driver && type == RT_DIALOG && reinterpret_cast<std::uintptr_t>(name) > 0xFFFF)
        for (const platform::DialogTemplate& dialog : g_DriverDialogs)
            if (lstrcmpiA(dialog.name, name) == 0)
                return reinterpret_cast<HRSRC>(const_cast<platform::DialogTemplate*>(&dialog));
    SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return nullptr;
}

// The module has no pictures.
HANDLE LoadImageA(HINSTANCE, LPCSTR, UINT, int, int, UINT) {
    SetLastError(ERROR_RESOURCE_NAME_NOT_FOUND);
    return nullptr;
}
HICON LoadIconA(HINSTANCE, LPCSTR) { return static_cast<HICON>(LoadImageA(nullptr, nullptr, IMAGE_ICON, 0, 0, 0)); }
BOOL DestroyIcon(HICON icon) { return icon != nullptr; }
