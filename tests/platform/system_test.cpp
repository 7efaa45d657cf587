// Memory, modules, texts and what else the driver asks the system
#include "platform/isis.h"
#include "platform/module_exports.h"
#include "platform/testing.h"
#include <cstring>
#include <gtest/gtest.h>

namespace {

class SystemCalls : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }
};

TEST_F(SystemCalls, ReservedMemoryIsCommittedInParts) {
    constexpr std::size_t kSize = 1 << 20;
    auto* const block = static_cast<BYTE*>(VirtualAlloc(nullptr, kSize, MEM_RESERVE, PAGE_NOACCESS));
    ASSERT_NE(block, nullptr);
    EXPECT_TRUE(IsBadReadPtr(block, 1));
    EXPECT_EQ(VirtualAlloc(block + 100, 5000, MEM_COMMIT, PAGE_READWRITE), block + 100);
    block[5099] = 7;
    EXPECT_NE(VirtualAlloc(block + 5100, 10'000, MEM_COMMIT, PAGE_READWRITE), nullptr);
    EXPECT_EQ(block[5099], 7);
    EXPECT_FALSE(IsBadReadPtr(block, 15'100));
    EXPECT_TRUE(IsBadReadPtr(block, 20'000));
    EXPECT_EQ(VirtualAlloc(block + kSize - 10, 11, MEM_COMMIT, PAGE_READWRITE), nullptr); // beyond the reservation
    EXPECT_FALSE(IsBadWritePtr(block, 15'100));
    EXPECT_TRUE(VirtualFree(block, kSize, MEM_DECOMMIT));
    EXPECT_TRUE(IsBadReadPtr(block + 5099, 1) && IsBadWritePtr(block, 15'100));
    EXPECT_NE(VirtualAlloc(block, 6000, MEM_COMMIT, PAGE_READWRITE), nullptr);
    EXPECT_EQ(block[5099], 0);
    EXPECT_TRUE(VirtualFree(block, 0, MEM_RELEASE));
    EXPECT_FALSE(VirtualFree(block, 0, MEM_RELEASE));
    EXPECT_EQ(VirtualAlloc(nullptr, 0, MEM_COMMIT, PAGE_READWRITE), nullptr);
    EXPECT_TRUE(IsBadReadPtr(nullptr, 1) && IsBadStringPtrA(reinterpret_cast<LPCSTR>(0x1234), 10));
    static const char constant[] = "constant";
    EXPECT_TRUE(!IsBadReadPtr(constant, 9) && IsBadWritePtr(const_cast<char*>(constant), 9));
}

std::size_t g_failedSize = 0;

// This program is linked as the driver is: its `new` goes through the platform.
TEST_F(SystemCalls, AFailedNewAsksTheHandlerAndThrows) {
    const NewHandler before = _set_new_handler([](std::size_t size) { return g_failedSize = size, 0; });
    platform::FailAllocation(2);
    const std::unique_ptr<int> first(new int(1));
    std::unique_ptr<char[]> second;
    EXPECT_THROW(second.reset(new char[77]), std::bad_alloc);
    EXPECT_EQ(g_failedSize, 77u);
    EXPECT_NO_THROW(second.reset(new char[77]));
    _set_new_handler(before);
    platform::FailAllocation(1);
    EXPECT_EQ(GlobalAlloc(GHND, 10), nullptr);
}

TEST_F(SystemCalls, LibrariesAreFoundByTheirPlace) {
    const auto load = [](const std::string& path) {
        const HMODULE module = LoadLibraryExA(path.c_str(), nullptr, 0);
        return module && FreeLibrary(module);
    };
    const std::string shared = std::string(platform::SharedFiles) + "\\";
    EXPECT_TRUE(load(shared + "KORIP.dll"));
    EXPECT_FALSE(load("korip.dll")); // not in the system folder
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
    EXPECT_TRUE(load("shfolder"));

    const auto answer = platform::Export(+[] { return 42; });
    platform::InstallLibrary({"new.dll", platform::SystemFolder, {{"Answer", answer}, {"Other", answer}}});
    platform::RemoveExport("NEW.DLL", "Other");
    EXPECT_EQ(GetModuleHandleA("new.dll"), nullptr);
    const HMODULE module = LoadLibraryA("new.dll");
    EXPECT_EQ(GetModuleHandleA("new"), module);
    EXPECT_EQ(GetProcAddress(module, "Answer"), answer);
    EXPECT_EQ(GetProcAddress(module, "answer"), nullptr); // names of functions have a case
    EXPECT_EQ(GetProcAddress(module, "Other"), nullptr);
    EXPECT_EQ(GetLastError(), ERROR_PROC_NOT_FOUND);
    char path[MAX_PATH];
    GetModuleFileNameA(module, path, sizeof path);
    EXPECT_STREQ(path, "C:\\Windows\\System32\\new.dll");
    platform::Reset();
    EXPECT_FALSE(load("new.dll"));

    GetModuleFileNameA(platform::DriverModule(), path, sizeof path);
    EXPECT_STREQ(strrchr(path, '\\'), "\\TQ7730X.pxn");
}

TEST_F(SystemCalls, CharactersOfTwoBytesStayWhole) {
    platform::SetCodePage(932);
    const char text[] = "a\x95\\b"; // the second byte of the middle character looks like a backslash
    EXPECT_EQ(CharNextA(text + 1), text + 3);
    EXPECT_EQ(CharPrevA(text, text + 3), text + 1);
    EXPECT_EQ(CharPrevA(text, text), text);
    platform::SetCodePage(1252);
    EXPECT_EQ(CharNextA(text + 1), text + 2);
    char cut[4];
    EXPECT_STREQ(lstrcpynA(cut, "abcdef", sizeof cut), "abc");

    WCHAR wide[8];
    EXPECT_EQ(MultiByteToWideChar(CP_ACP, 0, "\x80\xE4", -1, wide, 8), 3);
    EXPECT_EQ(std::u16string(wide), u"\u20AC\u00E4");
    BOOL lost = FALSE;
    char narrow[8];
    EXPECT_EQ(WideCharToMultiByte(CP_ACP, 0, u"\u20AC\u0416", -1, narrow, 8, nullptr, &lost), 3);
    EXPECT_STREQ(narrow, "\x80?");
    EXPECT_TRUE(lost);
}

TEST_F(SystemCalls, BoxesAreRecordedAndAnswered) {
    platform::AnswerBox(IDRETRY);
    EXPECT_EQ(MessageBoxA(nullptr, "wait", "Scanner", MB_RETRYCANCEL), IDRETRY);
    EXPECT_EQ(MessageBoxA(nullptr, "wait", nullptr, MB_RETRYCANCEL), IDCANCEL);
    EXPECT_EQ(MessageBoxA(nullptr, "sure?", nullptr, MB_YESNO | MB_ICONQUESTION), IDNO);
    ASSERT_EQ(platform::Boxes().size(), 3u);
    EXPECT_EQ(platform::Boxes()[0].caption, "Scanner");
    EXPECT_EQ(platform::Boxes()[1].caption, std::nullopt);
}

TEST_F(SystemCalls, ProgramsAreRecordedAndRunUntilTheyAreEnded) {
    STARTUPINFOA startup{};
    PROCESS_INFORMATION process{};
    char missing[] = "C:\\none.exe", present[] = "C:\\Program Files\\tool.exe -x";
    EXPECT_FALSE(CreateProcessA(nullptr, missing, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    CloseHandle(CreateFileA("C:\\Program Files\\tool.exe", GENERIC_WRITE, 0, nullptr, CREATE_NEW, 0, nullptr));
    ASSERT_TRUE(CreateProcessA(nullptr, present, nullptr, nullptr, FALSE, 0, nullptr, nullptr, &startup, &process));
    DWORD code = 0;
    EXPECT_TRUE(GetExitCodeProcess(process.hProcess, &code) && code == STILL_ACTIVE);
    platform::EndProcesses(3);
    EXPECT_EQ(WaitForSingleObject(process.hProcess, 0), WAIT_OBJECT_0);
    EXPECT_TRUE(GetExitCodeProcess(process.hProcess, &code) && code == 3);
    EXPECT_EQ(platform::CommandLines(), std::vector<std::string>{present});
}

TEST_F(SystemCalls, TranslationsAndErrorTexts) {
    platform::AddTranslation("Yes", "Ja");
    int length = 0;
    const char* const translation = isis::FindTranslation("Yes", &length);
    char text[10] = "xxxxxxxxx";
    isis::CopyTranslation(text, translation, length);
    EXPECT_STREQ(text, "Ja");
    EXPECT_EQ(isis::FindTranslation("No", &length), nullptr);
    EXPECT_EQ(length, 2);
    char error[40];
    EXPECT_GE(isis::ErrorText(0, nullptr, -4502, error, sizeof error), 0);
    EXPECT_STREQ(error, "Error -4502");
    EXPECT_GE(isis::ErrorText(0, nullptr, static_cast<int>(0xFF800000 | 0xEE6A), error, sizeof error), 0);
    EXPECT_STREQ(error, "Error -4502");
    EXPECT_LT(isis::ErrorText(0, nullptr, static_cast<int>(0xFF800000), error, sizeof error), 0);
}

} // namespace
