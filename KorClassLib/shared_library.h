// Finds the maker's helper libraries in the folders that all of the maker's products share
#pragma once
#include "platform/windows.h"
#include <string>

HMODULE LoadSharedLibrary(const std::string& name); // null: not found, GetLastError tells why

// Told one line for every attempt that failed
using SharedLibraryFailure = void (*)(const char* text);
SharedLibraryFailure SetSharedLibraryFailureCallback(SharedLibraryFailure callback); // answers the one before

enum SharedFolder { MakerFolder, SharedFilesFolder, HelpFolder };
std::string GetSharedFolderPath(int kind); // ends with a backslash; empty: failed

// A text under HKEY_LOCAL_MACHINE; no value name: the key's default value.
// 0, the registry's code, or -1 when the value is no text; `text` changes only on success.
int ReadMachineString(const std::string& key, const char* valueName, std::string& text);
