#include "platform/system/root.h"
#include "platform/testing.h"
#include "tests/file_content.h"
#include <gtest/gtest.h>

namespace fs = std::filesystem;

namespace {

constexpr DWORD kBoth = GENERIC_READ | GENERIC_WRITE;

class Files : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    static HANDLE Open(const char* path, DWORD access, DWORD disposition, DWORD share = FILE_SHARE_READ,
                       DWORD flags = FILE_ATTRIBUTE_NORMAL) {
        return CreateFileA(path, access, share, nullptr, disposition, flags, nullptr);
    }
    static void Make(const char* path, std::string_view content) {
        std::ofstream(platform::HostPath(path), std::ios::binary) << content;
    }
};

TEST_F(Files, DispositionsDecideWhatHappensToTheFile) {
    const struct {
        DWORD disposition;
        bool exists;
        DWORD error; // of the call; 0 and 183 are no failures
        const char* after;
    } cases[] = {
        {CREATE_NEW, false, 0, ""},      {CREATE_NEW, true, ERROR_FILE_EXISTS, "old"},
        {CREATE_ALWAYS, false, 0, ""},   {CREATE_ALWAYS, true, ERROR_ALREADY_EXISTS, ""},
        {OPEN_ALWAYS, false, 0, ""},     {OPEN_ALWAYS, true, ERROR_ALREADY_EXISTS, "old"},
        {OPEN_EXISTING, true, 0, "old"},
    };
    for (const auto& each : cases) {
        DeleteFileA("C:\\x.txt");
        if (each.exists) Make("C:\\x.txt", "old");
        SetLastError(1);
        const HANDLE file = Open("c:\\X.TXT", kBoth, each.disposition);
        EXPECT_EQ(GetLastError(), each.error) << each.disposition;
        EXPECT_EQ(file == INVALID_HANDLE_VALUE, each.error == ERROR_FILE_EXISTS) << each.disposition;
        EXPECT_EQ(FileContent("C:\\x.txt"), each.after) << each.disposition;
        EXPECT_EQ(CloseHandle(file), file != INVALID_HANDLE_VALUE);
    }
}

TEST_F(Files, FailuresNameTheirCause) {
    const struct {
        const char* path;
        DWORD error;
    } cases[] = {{"C:\\none.txt", ERROR_FILE_NOT_FOUND},
                 {"C:\\none\\x.txt", ERROR_PATH_NOT_FOUND},
                 {"C:\\Windows", ERROR_ACCESS_DENIED},
                 {"C:\\a?b", ERROR_INVALID_NAME},
                 {"", ERROR_PATH_NOT_FOUND}};
    for (const auto& each : cases) {
        EXPECT_EQ(Open(each.path, 0, OPEN_EXISTING), INVALID_HANDLE_VALUE) << each.path;
        EXPECT_EQ(GetLastError(), each.error) << each.path;
    }
    EXPECT_FALSE(CloseHandle(INVALID_HANDLE_VALUE));
}

TEST_F(Files, ASecondWriterIsRefusedAndAReaderOnlyWhenShared) {
    const HANDLE writer = Open("C:\\x", GENERIC_WRITE, CREATE_ALWAYS, FILE_SHARE_READ);
    EXPECT_EQ(Open("C:\\x", GENERIC_WRITE, OPEN_EXISTING, FILE_SHARE_READ | FILE_SHARE_WRITE), INVALID_HANDLE_VALUE);
    EXPECT_EQ(GetLastError(), ERROR_SHARING_VIOLATION);
    EXPECT_EQ(Open("C:\\x", GENERIC_READ, OPEN_EXISTING, FILE_SHARE_READ), INVALID_HANDLE_VALUE); // forbids the writer
    const HANDLE reader = Open("C:\\x", GENERIC_READ, OPEN_EXISTING, FILE_SHARE_READ | FILE_SHARE_WRITE);
    EXPECT_NE(reader, INVALID_HANDLE_VALUE);
    CloseHandle(reader);
    CloseHandle(writer);
    EXPECT_NE(Open("C:\\x", GENERIC_WRITE, OPEN_EXISTING, 0), INVALID_HANDLE_VALUE);
}

TEST_F(Files, ReadsWritesAndPositions) {
    const HANDLE file = Open("C:\\x", kBoth, CREATE_ALWAYS);
    DWORD count = 99;
    platform::WriteShort(3);
    EXPECT_TRUE(WriteFile(file, "abcdef", 6, &count, nullptr));
    EXPECT_EQ(count, 3u);
    EXPECT_TRUE(WriteFile(file, "def", 3, &count, nullptr));
    EXPECT_EQ(SetFilePointer(file, -2, nullptr, FILE_END), 4u);
    char text[8] = "";
    EXPECT_TRUE(ReadFile(file, text, sizeof text, &count, nullptr));
    EXPECT_EQ(std::string(text, count), "ef");
    EXPECT_TRUE(ReadFile(file, text, sizeof text, &count, nullptr));
    EXPECT_EQ(count, 0u);
    EXPECT_EQ(SetFilePointer(file, -7, nullptr, FILE_END), INVALID_SET_FILE_POINTER);
    LONG high = 1; // beyond 4 GB
    EXPECT_EQ(SetFilePointer(file, 5, &high, FILE_BEGIN), 5u);
    EXPECT_TRUE(SetEndOfFile(file));
    DWORD sizeHigh = 0;
    EXPECT_EQ(GetFileSize(file, &sizeHigh), 5u);
    EXPECT_EQ(sizeHigh, 1u);
    CloseHandle(file);
}

TEST_F(Files, TemporaryFilesAreUniqueAndGoWithTheirHandle) {
    char folder[MAX_PATH], first[MAX_PATH], second[MAX_PATH];
    GetTempPathA(sizeof folder, folder);
    EXPECT_EQ(folder[lstrlenA(folder) - 1], '\\');
    ASSERT_TRUE(GetTempFileNameA(folder, "CA", 0, first) && GetTempFileNameA(folder, "CA", 0, second));
    EXPECT_STRNE(first, second);
    EXPECT_TRUE(fs::exists(platform::HostPath(first)));
    const HANDLE file = Open(first, kBoth, OPEN_ALWAYS, FILE_SHARE_READ, FILE_FLAG_DELETE_ON_CLOSE);
    DWORD count = 0;
    EXPECT_TRUE(WriteFile(file, "x", 1, &count, nullptr) && count == 1);
    CloseHandle(file);
    EXPECT_FALSE(fs::exists(platform::HostPath(first)));
    EXPECT_FALSE(GetTempFileNameA("C:\\none\\", "CA", 0, first));
}

TEST_F(Files, NoPathLeavesTheDrives) {
    for (const char* path : {"C:\\..\\..\\..\\etc\\passwd", "..\\..\\etc\\passwd", "C:/../../etc/passwd"})
        EXPECT_EQ(platform::HostPath(path), platform::Root() / "C/etc/passwd") << path;
    Make("C:\\Windows\\Some File.TXT", "x");
    EXPECT_EQ(platform::HostPath("c:\\WINDOWS\\some file.txt").filename(), "Some File.TXT");
    EXPECT_FALSE(MoveFileA("C:\\Windows\\setscan.ini", "C:\\windows\\SOME file.txt"));
    EXPECT_EQ(GetLastError(), ERROR_ALREADY_EXISTS);
    EXPECT_TRUE(MoveFileA("C:\\Windows\\some file.txt", "C:\\moved.txt"));
    EXPECT_EQ(FileContent("C:\\moved.txt"), "x");
}

// The folder for the drives of a program that was told none of its own; each case is a process of its own.
TEST(DrivesDeathTest, AreMadeWithTheStartStateOrReportedOnce) {
    testing::FLAGS_gtest_death_test_style = "threadsafe";
    if (!getenv("DRIVES_TEST")) { // the processes run this test from its start
        std::string name = fs::temp_directory_path() / "drives-XXXXXX";
        setenv("DRIVES_TEST", mkdtemp(name.data()), 1);
    }
    const std::string folder = getenv("DRIVES_TEST");
    const auto readModel = [](const std::string& root) {
        setenv("PLATFORM_ROOT", root.c_str(), 1);
        char model[40], path[MAX_PATH];
        GetPrivateProfileStringA("TQ7730X", "Model", "none", model, sizeof model, "setscan.ini");
        const bool canWrite =
            WritePrivateProfileStringA("a", "b", "c", "x.ini") && GetTempFileNameA("C:\\", "CA", 0, path);
        std::fprintf(stderr, "%s, %s", model, canWrite ? "can write" : "cannot write");
        std::exit(0);
    };
    EXPECT_EXIT(readModel(folder + "/new/root"), testing::ExitedWithCode(0), "^Orvik TQ-7730X, can write$");
    fs::create_directories(folder + "/own/C/windows"); // with the user's settings, before the first run
    std::ofstream(folder + "/own/C/windows/setscan.ini") << "[TQ7730X]\nModel=mine\n";
    EXPECT_EXIT(readModel(folder + "/own"), testing::ExitedWithCode(0), "^mine, can write$");
    EXPECT_TRUE(fs::is_directory(folder + "/own/C/windows/Temp"));
    EXPECT_FALSE(fs::exists(folder + "/own/C/Windows"));
    EXPECT_EXIT(
        readModel("/proc/nowhere"), testing::ExitedWithCode(0),
        "^The folder /proc/nowhere for the drives cannot be written: [^\n]*PLATFORM_ROOT[^\n]*\nnone, cannot write$");
    EXPECT_EQ(std::distance(fs::directory_iterator(folder + "/new/root"), {}), 2); // the drive C and the run folder
    fs::remove_all(folder);
}

} // namespace
