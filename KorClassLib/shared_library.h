// Folders of the system and of the maker's products, and the helper libraries in those that all of them share
#pragma once
#include "platform/windows.h"
#include <string>

HMODULE LoadSharedLibrary(const std::string& name); // null: not found, GetLastError tells why

template <class Function> Function FindFunction(HMODULE library, const char* name) { // null without a library, too
    return library ? reinterpret_cast<Function>(GetProcAddress(library, name)) : nullptr;
}

// Told one line for every attempt that failed
using SharedLibraryFailure = void (*)(const char* text);
SharedLibraryFailure SetSharedLibraryFailureCallback(SharedLibraryFailure callback); // answers the one before

enum SharedFolder { MakerFolder, SharedFilesFolder, HelpFolder };
std::string GetSharedFolderPath(int kind); // ends with a backslash; empty: failed

// <local application data>\Orvik Electronics\<name>\, made if it is missing. Empty: the system has no such folder
std::string GetUserFolderPath(const std::string& name);
std::string GetTempFolder();               // ends with a backslash; empty: there is none
std::string GetModulePath(HMODULE module); // null: of the host program. Empty: unknown, or too long

// A text under HKEY_LOCAL_MACHINE; no value name: the key's default value.
// 0, the registry's code, or -1 when the value is no text; `text` changes only on success.
int ReadMachineString(const std::string& key, const char* valueName, std::string& text);
