// Ini files and the registry
#include "platform/testing.h"
#include "tests/file_content.h"
#include <gtest/gtest.h>

namespace {

class IniFiles : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    static void Make(std::string_view content) {
        std::ofstream(platform::HostPath("C:\\Windows\\x.ini"), std::ios::binary) << content;
    }
    static std::string Content() { return FileContent("C:\\Windows\\x.ini"); }
    static std::string Read(const char* section, const char* key, DWORD size = 100) {
        char text[100];
        const DWORD length = GetPrivateProfileStringA(section, key, "none", text, size, "x.ini");
        EXPECT_EQ(length, std::string_view(text).size());
        return text;
    }
};

TEST_F(IniFiles, ReadsWhatStandsThere) {
    Make("; first\r\n[One]\r\nName =  a b \r\nQuoted=\"  x \"\r\nEquals=a=b\r\nEmpty=\r\nNumber=-5\r\n;Name=no\r\n"
         "[ two ]\nname=2\n[one]\nName=later\n[Anna [private]]\nName=3\n");
    EXPECT_EQ(Read("one", "NAME"), "a b");
    EXPECT_EQ(Read("One", "Quoted"), "  x ");
    EXPECT_EQ(Read("One", "Equals"), "a=b");
    EXPECT_EQ(Read("One", "Empty"), "");
    EXPECT_EQ(Read("One", "Missing"), "none");
    EXPECT_EQ(Read("Two", "Name"), "2");
    EXPECT_EQ(Read("Anna [private]", "Name"), "3");
    EXPECT_EQ(Read("One", "Equals", 3), "a="); // cut: one less than there was room
    EXPECT_EQ(static_cast<int>(GetPrivateProfileIntA("One", "Number", 7, "x.ini")), -5);
    EXPECT_EQ(static_cast<int>(GetPrivateProfileIntA("One", "Missing", -7, "C:\\Windows\\X.INI")), -7);
}

TEST_F(IniFiles, AWriteChangesItsOwnLineOnly) {
    Make("; keep\r\n[One]\r\nA=1\r\n\r\n[Two]\r\nA=2\r\n");
    EXPECT_TRUE(WritePrivateProfileStringA("one", "B", "3", "x.ini"));
    EXPECT_TRUE(WritePrivateProfileStringA("Two", "a", "\" 4 \"", "x.ini"));
    EXPECT_TRUE(WritePrivateProfileStringA("New", "C", "5", "x.ini"));
    EXPECT_EQ(Content(), "; keep\r\n[One]\r\nA=1\r\nB=3\r\n\r\n[Two]\r\na=\" 4 \"\r\n[New]\r\nC=5\r\n");
    EXPECT_EQ(Read("Two", "A"), " 4 ");
    EXPECT_TRUE(WritePrivateProfileStringA("One", "A", nullptr, "x.ini"));
    EXPECT_TRUE(WritePrivateProfileStringA("Two", nullptr, nullptr, "x.ini"));
    EXPECT_EQ(Content(), "; keep\r\n[One]\r\nB=3\r\n\r\n[New]\r\nC=5\r\n");
    Make("[One]\r\nB=another program\r\n");
    EXPECT_EQ(Read("One", "B"), "another program");
}

TEST_F(IniFiles, ASectionIsReplacedInOneStep) {
    using namespace std::string_view_literals;
    Make("[One]\r\n; keep\r\nA= 1\r\nB=\" 2 \"\r\n\r\n[Two]\r\nA=2\r\n");
    char text[20];
    EXPECT_EQ(GetPrivateProfileSectionA("one", text, sizeof text, "x.ini"), 13u);
    EXPECT_EQ(std::string_view(text, 14), "A= 1\0B=\" 2 \"\0\0"sv);
    EXPECT_EQ(GetPrivateProfileSectionA("one", text, 8, "x.ini"), 6u); // cut: two less than there was room
    EXPECT_TRUE(WritePrivateProfileSectionA("One", "C=3\0A=4\0", "x.ini"));
    EXPECT_TRUE(WritePrivateProfileSectionA("New", "D=5\0", "x.ini"));
    EXPECT_FALSE(WritePrivateProfileSectionA("One", "C=3\nA=4\0", "x.ini"));
    EXPECT_EQ(Content(), "[One]\r\n; keep\r\nC=3\r\nA=4\r\n\r\n[Two]\r\nA=2\r\n[New]\r\nD=5\r\n");
}

TEST_F(IniFiles, AFailedWriteChangesNothing) {
    Make("[One]\r\nA=1\r\n");
    for (const char* text : {"1\r\n[Two]", "1\nB=2"})
        EXPECT_FALSE(WritePrivateProfileStringA("One", "A", text, "x.ini"));
    EXPECT_FALSE(WritePrivateProfileStringA("One]\n[Two", "A", "2", "x.ini"));
    platform::FailNextFileCall(platform::FileCall::Write, ERROR_DISK_FULL);
    EXPECT_FALSE(WritePrivateProfileStringA("One", "A", "2", "x.ini"));
    EXPECT_EQ(GetLastError(), ERROR_DISK_FULL);
    EXPECT_EQ(Read("One", "A"), "1");
    EXPECT_EQ(Content(), "[One]\r\nA=1\r\n");
}

class Registry : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    static HKEY Key(const char* path, DWORD* disposition = nullptr) {
        HKEY key = nullptr;
        EXPECT_EQ(RegCreateKeyExA(HKEY_CURRENT_USER, path, 0, nullptr, 0, KEY_ALL_ACCESS, nullptr, &key, disposition),
                  0);
        return key;
    }
    static LONG Set(HKEY key, const char* name, std::string_view data, DWORD type = REG_BINARY) {
        return RegSetValueExA(key, name, 0, type, reinterpret_cast<const BYTE*>(data.data()), data.size());
    }
    static std::string Get(HKEY key, const char* name) {
        BYTE data[100];
        DWORD size = sizeof data;
        if (const LONG error = RegQueryValueExA(key, name, nullptr, nullptr, data, &size)) return std::to_string(error);
        return std::string(reinterpret_cast<char*>(data), size);
    }
};

TEST_F(Registry, KeysAndValues) {
    DWORD disposition = 0;
    const HKEY top = Key("Software\\Maker\\Driver", &disposition);
    EXPECT_EQ(disposition, REG_CREATED_NEW_KEY);
    Key("software\\MAKER\\driver", &disposition);
    EXPECT_EQ(disposition, REG_OPENED_EXISTING_KEY);

    using namespace std::string_view_literals;
    EXPECT_EQ(Set(top, "Text", "no zero", REG_SZ), 0);
    EXPECT_EQ(Set(top, nullptr, "\0\xFF ]\n\0"sv), 0);
    EXPECT_EQ(Get(top, "TEXT"), "no zero");
    EXPECT_EQ(Get(top, ""), "\0\xFF ]\n\0"sv);
    BYTE small[3];
    DWORD size = sizeof small, type = 0;
    EXPECT_EQ(RegQueryValueExA(top, "Text", nullptr, &type, small, &size), ERROR_MORE_DATA);
    EXPECT_EQ(size, 7u);
    EXPECT_EQ(type, REG_SZ);
    EXPECT_EQ(RegDeleteValueA(top, "text"), 0);
    EXPECT_EQ(RegDeleteValueA(top, "text"), ERROR_FILE_NOT_FOUND);

    for (const char* name : {"b", "C", "a long name"}) Key((std::string("Software\\Maker\\Driver\\") + name).c_str());
    std::string names;
    char name[8];
    LONG result = 0;
    for (DWORD i = 0; (size = sizeof name, result = RegEnumKeyExA(top, i, name, &size, nullptr, nullptr, nullptr,
                                                                  nullptr)) != ERROR_NO_MORE_ITEMS;
         ++i)
        names += result == ERROR_MORE_DATA ? "(long)" : name;
    EXPECT_EQ(names, "(long)bC");
    EXPECT_EQ(RegDeleteKeyA(HKEY_CURRENT_USER, "Software\\Maker\\Driver"), ERROR_ACCESS_DENIED);
    EXPECT_EQ(RegDeleteKeyA(top, "B"), 0);
    HKEY gone = nullptr;
    EXPECT_EQ(RegOpenKeyExA(top, "b", 0, KEY_READ, &gone), ERROR_FILE_NOT_FOUND);
    EXPECT_EQ(RegCloseKey(top), 0);
    EXPECT_EQ(Get(top, ""), std::to_string(ERROR_INVALID_HANDLE));
}

TEST_F(Registry, ChangesOfAnotherProcessArriveWithTheNextChange) {
    using namespace std::string_view_literals;
    const HKEY key = Key("Software\\Maker");
    Key("Software\\Maker\\Gone");
    const auto change = [&] {
        std::exit(RegDeleteKeyA(key, "Gone") + Set(key, "A \\ ] \xE4", "\r\n\0 [x]"sv) +
                  Set(Key("Software\\Maker\\Sub"), "", ""));
    };
    EXPECT_EXIT(change(), testing::ExitedWithCode(0), "");
    EXPECT_EQ(Set(key, "Own", "1"), 0);
    EXPECT_EQ(Get(key, "A \\ ] \xE4"), "\r\n\0 [x]"sv);
    EXPECT_EQ(Get(Key("Software\\Maker\\Sub"), ""), "");
    EXPECT_EQ(Get(key, "Own"), "1");
    EXPECT_EQ(RegDeleteKeyA(key, "Gone"), ERROR_FILE_NOT_FOUND);
}

TEST_F(Registry, AnEmptyFileIsAnEmptyStore) {
    std::ofstream(platform::HostPath("C:\\Windows").parent_path().parent_path() / "registry.txt").close();
    HKEY key = nullptr;
    EXPECT_EQ(RegOpenKeyExA(HKEY_LOCAL_MACHINE, "SOFTWARE\\Microsoft\\Windows\\CurrentVersion", 0, KEY_READ, &key), 0);
    EXPECT_EQ(Set(key, "A", "1"), 0);
    EXPECT_EQ(Get(key, "A"), "1");
}

TEST_F(Registry, AFailedChangeDidNotHappen) {
    const HKEY key = Key("Software\\Maker");
    EXPECT_EQ(Set(key, "A", "1"), 0);
    platform::FailNextRegistryCall(platform::RegistryCall::Write, ERROR_ACCESS_DENIED);
    EXPECT_EQ(Set(key, "A", "2"), ERROR_ACCESS_DENIED);
    const std::filesystem::path root = platform::HostPath("C:\\Windows").parent_path().parent_path();
    ASSERT_TRUE(root.filename().string().starts_with("platform-")) << root;
    std::filesystem::rename(root, root.string() + "-gone"); // the disk with it
    EXPECT_NE(Set(key, "A", "2"), 0);
    std::filesystem::rename(root.string() + "-gone", root);
    EXPECT_EQ(Set(key, "B", "3"), 0);
    EXPECT_EQ(Get(key, "A"), "1");
}

} // namespace
