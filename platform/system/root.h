// The folder that stands for the machine's drives.
#pragma once
#include <array>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>

namespace platform {

const std::filesystem::path& Root(); // made at first use
std::filesystem::path RunFolder();   // what the processes that share the root tell each other
void ResetRoot();                    // a fresh one of this process's own
std::filesystem::path HostPath(std::string_view windowsPath);

// Held while processes that share the root must not change the same thing.
class RunLock {
public:
    RunLock();
    ~RunLock();
    RunLock(const RunLock&) = delete;

private:
    int m_File;
};

// Time, identity and size of a file: they tell whether another process has written it.
using FileStamp = std::array<std::int64_t, 3>;
FileStamp StampOf(const std::filesystem::path& path); // zeros: there is no such file

unsigned ReadWholeFile(const std::filesystem::path& path, std::string& content); // answers an error code, 0: done
// Replaces a file in one step: a full disk leaves the old one. Answers an error code, 0: done.
unsigned ReplaceFile(const std::filesystem::path& path, std::string_view content);
unsigned AppendToFile(const std::filesystem::path& path, std::string_view content); // all of it or nothing
unsigned ErrorOf(int hostError);

} // namespace platform
