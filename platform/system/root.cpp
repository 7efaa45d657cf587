#include "platform/system/root.h"

#include "platform/faults.h"
#include "platform/windows.h"

#include <dirent.h>
#include <dlfcn.h>
#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <memory>
#include <strings.h>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr const char* Folders[] = {"Windows/System32",
                                   "Windows/Temp",
                                   "Windows/pixtran",
                                   "Program Files/Common Files",
                                   "Program Files/Orvik Electronics/Shared Files",
                                   "Documents and Settings/User/Local Settings/Application Data"};
constexpr char Settings[] = "[TQ7730X]\r\nModel=Orvik TQ-7730X\r\nConnection=SCSI 3\r\n";

fs::path DefaultRoot() {
    if (const char* named = std::getenv("PLATFORM_ROOT"); named && *named) return fs::absolute(named);
    Dl_info library{};
    dladdr(reinterpret_cast<void*>(&platform::ResetRoot), &library);
    return fs::absolute(library.dli_fname).parent_path() / "root";
}

// The entry of this name; when its case differs, the one that is there.
fs::path Entry(const fs::path& folder, const std::string& name) {
    std::error_code error;
    const fs::path exact = folder / name;
    if (fs::exists(fs::symlink_status(exact, error))) return exact;
    // Without memory, the standard library's iterator would end the process.
    const std::unique_ptr<DIR, int (*)(DIR*)> listing(opendir(folder.c_str()), closedir);
    while (const dirent* const entry = listing ? readdir(listing.get()) : nullptr)
        if (strcasecmp(entry->d_name, name.c_str()) == 0) return folder / entry->d_name;
    return exact;
}

std::error_code MakeFolders(const fs::path& drive) {
    std::error_code error;
    for (const fs::path folder : Folders) {
        fs::path path = drive;
        for (const fs::path& name : folder) path = Entry(path, name);
        if (!fs::create_directories(path, error) && error) return error;
    }
    return {};
}

// A new drive appears complete or not at all: several processes may start at once, and the disk may be full.
std::error_code MakeDrive(const fs::path& root) {
    const auto latestError = [] { return std::error_code(errno, std::generic_category()); };
    std::error_code error, ignored;
    if (!fs::create_directories(root, error) && error) return error;
    std::string fresh = root / "new-XXXXXX";
    if (!mkdtemp(fresh.data())) return latestError();
    const fs::path drive = fs::path(fresh) / "C";
    error = MakeFolders(drive);
    if (!error && platform::ReplaceFile(drive / "Windows/setscan.ini", Settings)) error = latestError();
    if (!error && rename(drive.c_str(), (root / "C").c_str()) != 0 && !fs::exists(root / "C", ignored))
        error = latestError();
    fs::remove_all(fresh, ignored);
    return error;
}

// Programs of several users can share a build, but not its drives.
std::error_code CheckRights(const fs::path& root) {
    for (const fs::path& folder : {root, root / "run", root / "C/Windows"})
        if (access(folder.c_str(), W_OK) != 0 && errno != ENOENT) return {errno, std::generic_category()};
    return {};
}

void FillRoot(const fs::path& root) {
    std::error_code error, ignored;
    error = fs::exists(root / "C", ignored) ? MakeFolders(root / "C") : MakeDrive(root);
    if (!error) error = CheckRights(root);
    if (error)
        std::fprintf(stderr,
                     "The folder %s for the drives cannot be written: %s. PLATFORM_ROOT can name another one.\n",
                     root.c_str(), error.message().c_str());
}

// A test's own folder goes with the process that made it, not with its forks.
struct TestRoot {
    fs::path path;
    pid_t owner = 0;

    ~TestRoot() { Remove(); }
    void Remove() {
        std::error_code ignored;
        if (owner == getpid()) fs::remove_all(path, ignored);
        owner = 0;
    }
};

fs::path& RootPath() {
    static fs::path& root = *[] {
        auto* const path = new fs::path(DefaultRoot());
        FillRoot(*path);
        return path;
    }();
    return root;
}

TestRoot g_TestRoot;

int WriteAll(int file, std::string_view content) {
    while (!content.empty()) {
        const ssize_t count = platform::FileStepFails() ? -1 : write(file, content.data(), content.size());
        if (count < 0 && errno != EINTR) return errno;
        if (count > 0) content.remove_prefix(count);
    }
    return 0;
}

} // namespace

namespace platform {

const fs::path& Root() { return RootPath(); }

fs::path RunFolder() {
    const fs::path folder = Root() / "run";
    std::error_code ignored;
    fs::create_directory(folder, ignored);
    return folder;
}

void ResetRoot() {
    g_TestRoot.Remove();
    std::string name = fs::temp_directory_path() / "platform-XXXXXX";
    if (!mkdtemp(name.data())) {
        std::fprintf(stderr, "No folder for the drives of this test: %s\n", std::strerror(errno));
        std::abort();
    }
    g_TestRoot.path = name;
    g_TestRoot.owner = getpid();
    FillRoot(name);
    RootPath() = name;
}

RunLock::RunLock() : m_File(open((RunFolder() / "lock").c_str(), O_RDWR | O_CREAT | O_CLOEXEC, 0666)) {
    if (m_File >= 0) flock(m_File, LOCK_EX);
}

RunLock::~RunLock() {
    if (m_File >= 0) close(m_File);
}

FileStamp StampOf(const fs::path& path) {
    struct stat64 status;
    if (stat64(path.c_str(), &status) != 0) return {};
    return {status.st_mtim.tv_sec * 1'000'000'000ll + status.st_mtim.tv_nsec, std::int64_t(status.st_ino),
            status.st_size};
}

unsigned AppendToFile(const fs::path& path, std::string_view content) {
    const int file = FileStepFails() ? -1 : open(path.c_str(), O_WRONLY | O_APPEND | O_CLOEXEC);
    if (file < 0) return ErrorOf(errno);
    const off_t end = lseek(file, 0, SEEK_END);
    int error = WriteAll(file, content);
    if (error && ftruncate(file, end) != 0) error = errno;
    if (close(file) != 0 && !error) error = errno;
    return ErrorOf(error);
}

unsigned ReadWholeFile(const fs::path& path, std::string& content) {
    const int file = FileStepFails() ? -1 : open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (file < 0) return ErrorOf(errno);
    int error = 0;
    char part[65536];
    for (ssize_t count = 1; count != 0 && error == 0;) {
        count = FileStepFails() ? -1 : read(file, part, sizeof part);
        if (count > 0) content.append(part, count);
        if (count < 0 && errno != EINTR) error = errno;
    }
    close(file);
    return ErrorOf(error);
}

unsigned ReplaceFile(const fs::path& path, std::string_view content) {
    std::string fresh = path.string() + "~XXXXXX";
    const int file = FileStepFails() ? -1 : mkostemp(fresh.data(), O_CLOEXEC);
    if (file < 0) return ErrorOf(errno);
    int error = WriteAll(file, content);
    fchmod(file, 0644);
    if ((close(file) != 0 || FileStepFails()) && !error) error = errno;
    if (!error && (FileStepFails() || rename(fresh.c_str(), path.c_str()) != 0)) error = errno;
    if (error) unlink(fresh.c_str());
    return error ? ErrorOf(error) : ERROR_SUCCESS;
}

unsigned ErrorOf(int hostError) {
    switch (hostError) {
    case 0: return ERROR_SUCCESS;
    case ENOENT: return ERROR_FILE_NOT_FOUND;
    case ENOTDIR: return ERROR_PATH_NOT_FOUND;
    case EEXIST: return ERROR_ALREADY_EXISTS;
    case ENOSPC:
    case EDQUOT:
    case EFBIG: return ERROR_DISK_FULL;
    case ENOMEM: return ERROR_NOT_ENOUGH_MEMORY;
    case EINVAL: return ERROR_INVALID_PARAMETER;
    case EBADF: return ERROR_INVALID_HANDLE;
    default: return ERROR_ACCESS_DENIED;
    }
}

// Neither ".." nor a slash leads out of the drive.
fs::path HostPath(std::string_view windowsPath) {
    std::string drive = "C";
    if (windowsPath.size() >= 2 && windowsPath[1] == ':') {
        drive = static_cast<char>(std::toupper(static_cast<unsigned char>(windowsPath[0])));
        windowsPath.remove_prefix(2);
    }
    std::vector<std::string> names;
    while (!windowsPath.empty()) {
        const std::size_t end = std::min(windowsPath.find_first_of("\\/"), windowsPath.size());
        const std::string name(windowsPath.substr(0, end));
        windowsPath.remove_prefix(std::min(end + 1, windowsPath.size()));
        if (name == "..") {
            if (!names.empty()) names.pop_back();
        } else if (!name.empty() && name != ".") {
            names.push_back(name);
        }
    }
    fs::path path = Root() / drive;
    for (const std::string& name : names) path = Entry(path, name);
    return path;
}

} // namespace platform
