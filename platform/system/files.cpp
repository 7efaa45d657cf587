// Files and folders, with the sharing rules and locks of Windows.
#define _FILE_OFFSET_BITS 64 // files beyond 2 GB, and the numbers of files on large disks

#include "platform/faults.h"
#include "platform/system/root.h"
#include "platform/system/waits.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <map>

namespace fs = std::filesystem;

namespace {

constexpr std::int64_t k1601 = 11'644'473'600; // when file times begin: seconds before 1970
constexpr DWORD ReadAccess = GENERIC_READ | GENERIC_ALL, WriteAccess = GENERIC_WRITE | GENERIC_ALL;

struct Faults {
    platform::PlannedFault calls[4];
    std::atomic<DWORD> shortWrite{0};
    platform::PlannedFault& Of(platform::FileCall call) { return calls[static_cast<int>(call)]; }
};
Faults g_Faults;

bool Fail(DWORD error) {
    SetLastError(error);
    return false;
}

HANDLE NoHandle(DWORD error) {
    SetLastError(error);
    return INVALID_HANDLE_VALUE;
}

bool FailFromHost() { return Fail(platform::ErrorOf(errno)); }

// How a file is open somewhere in this process.
struct Use {
    bool reads, writes;
    DWORD share;

    bool Allows(const Use& other) const {
        return (!other.reads || share & FILE_SHARE_READ) && (!other.writes || share & FILE_SHARE_WRITE);
    }
};

using FileId = std::pair<dev_t, ino_t>;

struct OpenFiles {
    std::mutex lock;
    std::multimap<FileId, Use> uses;
};

OpenFiles& AllOpenFiles() {
    static OpenFiles& files = *new OpenFiles;
    return files;
}

class File : public platform::Object {
public:
    int descriptor;

    explicit File(int file) : descriptor(file) {}
    ~File() override {
        if (m_IsShared) {
            const std::lock_guard guard(AllOpenFiles().lock);
            AllOpenFiles().uses.erase(m_Use);
        }
        close(descriptor);
    }

    // False when another use of the same file forbids this one, or this one forbids it.
    bool Share(const Use& use) {
        struct stat status;
        if (fstat(descriptor, &status) != 0) return false;
        OpenFiles& all = AllOpenFiles();
        const std::lock_guard guard(all.lock);
        const auto [first, last] = all.uses.equal_range({status.st_dev, status.st_ino});
        for (auto other = first; other != last; ++other)
            if (!other->second.Allows(use) || !use.Allows(other->second)) return false;
        m_Use = all.uses.insert({{status.st_dev, status.st_ino}, use});
        m_IsShared = true;
        return true;
    }

private:
    std::multimap<FileId, Use>::iterator m_Use;
    bool m_IsShared = false;
};

bool IsValidPath(LPCSTR path) {
    const std::string_view text = path ? path : "";
    if (text.empty() || text.size() >= MAX_PATH) return Fail(ERROR_PATH_NOT_FOUND);
    if (text.find_first_of("<>\"|?*") != text.npos || text.find(':', 2) != text.npos) return Fail(ERROR_INVALID_NAME);
    return true;
}

DWORD CopyPath(std::string_view source, LPSTR path, DWORD size) {
    if (source.size() >= size) return source.size() + 1;
    std::copy(source.begin(), source.end(), path);
    path[source.size()] = 0;
    return source.size();
}

// A missing file in a missing folder is a missing path.
DWORD OpenError(const fs::path& path) {
    const int error = errno;
    std::error_code ignored;
    if (error == ENOENT && !fs::exists(path.parent_path(), ignored)) return ERROR_PATH_NOT_FOUND;
    return error == EEXIST ? ERROR_FILE_EXISTS : platform::ErrorOf(error);
}

FILETIME ToFileTime(const timespec& time) {
    const std::uint64_t ticks = (time.tv_sec + k1601) * 10'000'000ull + time.tv_nsec / 100;
    return {static_cast<DWORD>(ticks), static_cast<DWORD>(ticks >> 32)};
}

bool ChangeLock(HANDLE handle, short type, std::uint64_t offset, std::uint64_t size) {
    const auto file = platform::Find<File>(handle);
    if (!file) return false;
    struct flock range {};
    range.l_type = type;
    range.l_start = offset;
    range.l_len = size;
    return fcntl(file->descriptor, F_OFD_SETLK, &range) == 0 || Fail(ERROR_LOCK_VIOLATION);
}

std::uint64_t Wide(DWORD low, DWORD high) { return std::uint64_t{high} << 32 | low; }

} // namespace

namespace platform {

DWORD TakeFault(FileCall call) { return g_Faults.Of(call).Take(); }
bool FileStepFails() {
    if (TakeFault(FileCall::Step) == 0) return false;
    errno = EMFILE;
    return true;
}
void FailNextFileCall(FileCall call, DWORD error, int after) { g_Faults.Of(call).Once(error, after); }
bool IsFaultAhead(FileCall call) { return g_Faults.Of(call).IsAhead(); }
void FailFileCalls(FileCall call, DWORD error, int after) { g_Faults.Of(call).Lasting(error, after); }
void WriteShort(DWORD count) { g_Faults.shortWrite = count; }

} // namespace platform

DWORD GetTempPathA(DWORD size, LPSTR path) { return CopyPath("C:\\Windows\\Temp\\", path, size); }
UINT GetWindowsDirectoryA(LPSTR path, UINT size) { return CopyPath("C:\\Windows", path, size); }
UINT GetSystemDirectoryA(LPSTR path, UINT size) { return CopyPath(platform::SystemFolder, path, size); }

UINT GetTempFileNameA(LPCSTR folder, LPCSTR prefix, UINT unique, LPSTR path) {
    static std::atomic<UINT> next{static_cast<UINT>(getpid()) * 251};
    const std::string_view in = folder;
    const char* const separator = in.ends_with('\\') ? "" : "\\";
    for (int tries = 0; tries < 0xFFFF; ++tries) {
        const UINT number = unique ? unique & 0xFFFF : next++ % 0xFFFF + 1;
        if (std::snprintf(path, MAX_PATH, "%s%s%.3s%04X.tmp", folder, separator, prefix, number) >= int{MAX_PATH})
            break;
        if (unique) return number;
        const HANDLE file = CreateFileA(path, GENERIC_WRITE, 0, nullptr, CREATE_NEW, FILE_ATTRIBUTE_NORMAL, nullptr);
        if (file != INVALID_HANDLE_VALUE) {
            CloseHandle(file);
            return number;
        }
        if (GetLastError() != ERROR_FILE_EXISTS) return 0;
    }
    return Fail(ERROR_PATH_NOT_FOUND);
}

HANDLE CreateFileA(LPCSTR name, DWORD access, DWORD share, void*, DWORD disposition, DWORD flags, HANDLE) {
    if (const DWORD fault = platform::TakeFault(platform::FileCall::Create)) return NoHandle(fault);
    if (!IsValidPath(name)) return INVALID_HANDLE_VALUE;
    const Use use{(access & ReadAccess) != 0, (access & WriteAccess) != 0, share};
    int mode = O_CLOEXEC | (use.writes ? use.reads ? O_RDWR : O_WRONLY : O_RDONLY);
    if (disposition != OPEN_EXISTING) mode |= O_CREAT;
    if (disposition == CREATE_NEW) mode |= O_EXCL;

    const fs::path path = platform::HostPath(name);
    std::error_code ignored;
    const bool existed = fs::exists(path, ignored);
    const bool isFolder = existed && fs::is_directory(path, ignored);
    const int descriptor = isFolder                    ? (errno = EISDIR, -1)
                           : platform::FileStepFails() ? -1
                                                       : open(path.c_str(), mode, 0666);
    if (descriptor < 0) return NoHandle(OpenError(path));
    const auto file = std::make_shared<File>(descriptor);
    if (!file->Share(use)) return NoHandle(ERROR_SHARING_VIOLATION);
    if (disposition == CREATE_ALWAYS && ftruncate(descriptor, 0) != 0) return NoHandle(platform::ErrorOf(errno));
    // Its name goes at once: nobody else could open it, and a crash leaves nothing behind.
    if (flags & FILE_FLAG_DELETE_ON_CLOSE) unlink(path.c_str());
    SetLastError(existed && disposition != OPEN_EXISTING ? ERROR_ALREADY_EXISTS : ERROR_SUCCESS);
    return platform::AddHandle(file);
}

BOOL ReadFile(HANDLE handle, void* data, DWORD size, DWORD* count, void*) {
    if (count) *count = 0;
    const auto file = platform::Find<File>(handle);
    if (!file) return FALSE;
    if (const DWORD fault = platform::TakeFault(platform::FileCall::Read)) return Fail(fault);
    DWORD done = 0;
    while (done < size) {
        const ssize_t part =
            platform::FileStepFails() ? -1 : read(file->descriptor, static_cast<char*>(data) + done, size - done);
        if (part < 0 && errno == EINTR) continue;
        if (part < 0) return FailFromHost();
        if (part == 0) break;
        done += part;
    }
    if (count) *count = done;
    return TRUE;
}

BOOL WriteFile(HANDLE handle, const void* data, DWORD size, DWORD* count, void*) {
    if (count) *count = 0;
    const auto file = platform::Find<File>(handle);
    if (!file) return FALSE;
    if (const DWORD fault = platform::TakeFault(platform::FileCall::Write)) return Fail(fault);
    if (const DWORD limit = g_Faults.shortWrite.exchange(0)) size = std::min(size, limit);
    DWORD done = 0;
    while (done < size) {
        const ssize_t part = platform::FileStepFails()
                                 ? -1
                                 : write(file->descriptor, static_cast<const char*>(data) + done, size - done);
        if (part < 0 && errno == EINTR) continue;
        if (part < 0) return FailFromHost();
        done += part;
        if (count) *count = done;
    }
    return TRUE;
}

DWORD SetFilePointer(HANDLE handle, LONG distance, LONG* high, DWORD origin) {
    const auto file = platform::Find<File>(handle);
    if (!file) return INVALID_SET_FILE_POINTER;
    const off_t offset = high ? static_cast<off_t>(Wide(distance, *high)) : distance;
    constexpr int Origins[] = {SEEK_SET, SEEK_CUR, SEEK_END};
    const off_t position = origin <= FILE_END ? lseek(file->descriptor, offset, Origins[origin]) : -1;
    if (position < 0) {
        SetLastError(ERROR_INVALID_PARAMETER);
        return INVALID_SET_FILE_POINTER;
    }
    if (high) *high = static_cast<LONG>(position >> 32);
    SetLastError(ERROR_SUCCESS); // the position may look like a failure
    return static_cast<DWORD>(position);
}

BOOL SetEndOfFile(HANDLE handle) {
    const auto file = platform::Find<File>(handle);
    return file && (ftruncate(file->descriptor, lseek(file->descriptor, 0, SEEK_CUR)) == 0 || FailFromHost());
}

DWORD GetFileSize(HANDLE handle, DWORD* high) {
    const auto file = platform::Find<File>(handle);
    struct stat status;
    if (!file || (fstat(file->descriptor, &status) != 0 && !FailFromHost())) return INVALID_FILE_SIZE;
    if (high) *high = static_cast<DWORD>(status.st_size >> 32);
    SetLastError(ERROR_SUCCESS);
    return static_cast<DWORD>(status.st_size);
}

BOOL FlushFileBuffers(HANDLE handle) {
    const auto file = platform::Find<File>(handle);
    return file && (fsync(file->descriptor) == 0 || FailFromHost());
}

BOOL GetFileTime(HANDLE handle, FILETIME* created, FILETIME* read, FILETIME* written) {
    const auto file = platform::Find<File>(handle);
    struct stat status;
    if (!file || (fstat(file->descriptor, &status) != 0 && !FailFromHost())) return FALSE;
    if (created) *created = ToFileTime(status.st_ctim);
    if (read) *read = ToFileTime(status.st_atim);
    if (written) *written = ToFileTime(status.st_mtim);
    return TRUE;
}

BOOL FileTimeToSystemTime(const FILETIME* file, SYSTEMTIME* system) {
    const std::uint64_t ticks = Wide(file->dwLowDateTime, file->dwHighDateTime);
    *system = platform::ToSystemTime(static_cast<std::int64_t>(ticks / 10) - k1601 * 1'000'000, false);
    return TRUE;
}

BOOL LockFile(HANDLE file, DWORD offset, DWORD offsetHigh, DWORD size, DWORD sizeHigh) {
    return ChangeLock(file, F_WRLCK, Wide(offset, offsetHigh), Wide(size, sizeHigh));
}

BOOL UnlockFile(HANDLE file, DWORD offset, DWORD offsetHigh, DWORD size, DWORD sizeHigh) {
    return ChangeLock(file, F_UNLCK, Wide(offset, offsetHigh), Wide(size, sizeHigh));
}

BOOL DeleteFileA(LPCSTR path) {
    try {
        return IsValidPath(path) && (unlink(platform::HostPath(path).c_str()) == 0 || FailFromHost());
    } catch (const std::bad_alloc&) { // destructors delete files
        return Fail(ERROR_NOT_ENOUGH_MEMORY);
    }
}

BOOL MoveFileA(LPCSTR from, LPCSTR to) {
    if (!IsValidPath(from) || !IsValidPath(to)) return FALSE;
    const fs::path target = platform::HostPath(to), source = platform::HostPath(from);
    std::error_code ignored;
    if (fs::exists(target, ignored) && target != source) return Fail(ERROR_ALREADY_EXISTS);
    return (!platform::FileStepFails() && rename(source.c_str(), target.c_str()) == 0) || FailFromHost();
}

BOOL CreateDirectoryA(LPCSTR path, void*) {
    if (!IsValidPath(path)) return FALSE;
    if (mkdir(platform::HostPath(path).c_str(), 0777) == 0) return TRUE;
    return Fail(errno == ENOENT ? ERROR_PATH_NOT_FOUND : platform::ErrorOf(errno));
}

HANDLE FindFirstFileA(LPCSTR name, WIN32_FIND_DATAA* found) {
    if (!IsValidPath(name)) return INVALID_HANDLE_VALUE;
    const fs::path path = platform::HostPath(name);
    struct stat status;
    if (stat(path.c_str(), &status) != 0) return NoHandle(OpenError(path));
    *found = {};
    found->dwFileAttributes = S_ISDIR(status.st_mode) ? FILE_ATTRIBUTE_DIRECTORY : FILE_ATTRIBUTE_NORMAL;
    found->ftCreationTime = ToFileTime(status.st_ctim);
    found->ftLastAccessTime = ToFileTime(status.st_atim);
    found->ftLastWriteTime = ToFileTime(status.st_mtim);
    found->nFileSizeHigh = static_cast<DWORD>(status.st_size >> 32);
    found->nFileSizeLow = static_cast<DWORD>(status.st_size);
    lstrcpynA(found->cFileName, path.filename().c_str(), sizeof found->cFileName);
    return platform::AddHandle(std::make_shared<platform::Object>());
}

BOOL FindClose(HANDLE search) { return CloseHandle(search); }
