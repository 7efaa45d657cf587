// The library that knows the host program: it tells what a test has described, and what drivers have seen the program
// do. That stands in the registry of the user, for each program.
#include "platform/makers/korchkap.h"
#include "platform/reset.h"
#include "platform/testing.h"

#include <cstring>
#include <mutex>

namespace {

std::mutex g_Lock;
HostAppInfo g_Host{};

struct Habit {
    const char* name;
    int HostAppInfo::*word;
};
constexpr Habit MultiStream{"MultiStreamApp", &HostAppInfo::bMultiStreamApp};
constexpr Habit BatchSep{"BatchSepApp", &HostAppInfo::bBatchSepApp};

std::string KeyOfProgram() {
    char path[MAX_PATH] = "";
    GetModuleFileNameA(nullptr, path, sizeof path);
    const char* const folderEnd = std::strrchr(path, '\\');
    return std::string("Software\\Orvik Electronics Inc.\\Host Programs\\") + (folderEnd ? folderEnd + 1 : path);
}

void Describe(const HostAppInfo& host) {
    const std::lock_guard guard(g_Lock);
    g_Host = host;
}

int Tell(HostAppInfo* host) {
    if (host->lSize != sizeof *host) return ERROR_INVALID_PARAMETER;
    {
        const std::lock_guard guard(g_Lock);
        *host = g_Host;
        host->lSize = sizeof *host;
    }
    HKEY key = nullptr;
    if (RegOpenKeyExA(HKEY_CURRENT_USER, KeyOfProgram().c_str(), 0, KEY_READ, &key)) return 0; // nothing is known
    for (const Habit& habit : {MultiStream, BatchSep}) {
        DWORD value = 0, size = sizeof value;
        if (RegQueryValueExA(key, habit.name, nullptr, nullptr, reinterpret_cast<BYTE*>(&value), &size) == 0)
            host->*habit.word = static_cast<int>(value);
    }
    return RegCloseKey(key);
}

template <const Habit& habit> int Remember(int value) {
    HKEY key = nullptr;
    if (const LONG error = RegCreateKeyExA(HKEY_CURRENT_USER, KeyOfProgram().c_str(), 0, nullptr,
                                           REG_OPTION_NON_VOLATILE, KEY_ALL_ACCESS, nullptr, &key, nullptr))
        return error;
    const LONG result =
        RegSetValueExA(key, habit.name, 0, REG_DWORD, reinterpret_cast<const BYTE*>(&value), sizeof value);
    RegCloseKey(key);
    return result;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({.fileName = korchkap::FileName,
                               .folder = platform::SharedFiles,
                               .exports = {platform::Export(korchkap::GetApplicationInformationA, Tell),
                                           platform::Export(korchkap::SetMultiStreamApp, Remember<MultiStream>),
                                           platform::Export(korchkap::SetBatchSepApp, Remember<BatchSep>)}});

} // namespace

void platform::ResetHostDescription() { Describe({}); }
void platform::DescribeHost(const HostAppInfo& host) { Describe(host); }
