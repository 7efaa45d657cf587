// Files, registry keys, shared libraries and the dumps of images
#include "KorClassLib/image_histogram.h"
#include "KorClassLib/kor_file.h"
#include "KorClassLib/registry_key.h"
#include "KorClassLib/shared_library.h"
#include "platform/testing.h"
#include "tests/file_content.h"
#include <gmock/gmock.h>

namespace {

class ClassLibraryFiles : public testing::Test {
protected:
    void SetUp() override { platform::Reset(); }

    static unsigned Number(const std::string& file, std::size_t offset, int bytes) {
        unsigned value = 0;
        for (int i = bytes - 1; i >= 0; --i) value = value << 8 | static_cast<unsigned char>(file.at(offset + i));
        return value;
    }
};

TEST_F(ClassLibraryFiles, AFileMakesItsFolderAndAnswersWhileClosed) {
    CKorFile file("C:\\one\\x.txt");
    ASSERT_TRUE(file.Open());
    EXPECT_EQ(file.Write("0123456789abcdefghij", 20), 20u);
    EXPECT_EQ(file.RemoveRange(10, 5), 15u);
    ASSERT_TRUE(file.Open()); // the same again
    file.Close();
    EXPECT_EQ(FileContent("C:\\one\\x.txt"), "0123456789fghij");
    EXPECT_EQ(file.GetSize(), 15u);
    char text[6] = "";
    EXPECT_EQ(file.Read(text, 5), 5u);
    EXPECT_STREQ(text, "01234");
    EXPECT_EQ(file.GetHandle(), nullptr);
    SYSTEMTIME now;
    GetSystemTime(&now);
    ASSERT_NE(file.GetLastWriteTime(), nullptr);
    EXPECT_LE(now.wYear - file.GetLastWriteTime()->wYear, 1);

    EXPECT_EQ(CKorFile().Open("C:\\two\\levels\\x"), nullptr);
    EXPECT_EQ(CKorFile("C:\\none").GetSize(), 0u);
    EXPECT_EQ(CKorFile("C:\\none").GetLastWriteTime(), nullptr);
    EXPECT_EQ(CKorFile("C:\\x\\file.txt").GetDirectory(), "C:\\x");
    EXPECT_EQ(CKorFile("\\file.txt").GetDirectory(), "");
}

TEST_F(ClassLibraryFiles, ARegistryKeyKeepsWhatItHasWhenACallFails) {
    CRegistryKey key;
    EXPECT_EQ(key.Close(), 0);
    ASSERT_EQ(key.CreateUser("Software\\Test"), 0);
    EXPECT_EQ(key.SetDword(7, "Number"), 0);
    EXPECT_NE(key.Open(HKEY_CURRENT_USER, "None"), 0);
    EXPECT_EQ(key.GetDword("Number", 1), 7u);
    EXPECT_EQ(key.GetDword("None", 1), 1u);
    EXPECT_EQ(key.SetString("abc", "Text"), 0);
    EXPECT_EQ(key.GetDword("Text", 1), 0x636261u); // any type
    EXPECT_EQ(key.GetString("Text"), "abc");
    EXPECT_EQ(key.SetBinary("no zero", "Raw", 7), 0);
    EXPECT_EQ(key.GetString("Raw"), "no zero");
    EXPECT_EQ(key.GetString("None", "default"), "default");

    EXPECT_EQ(key.SetKeyValue("A\\B\\C", "deep", nullptr), 0);
    EXPECT_EQ(key.SetKeyValue("A\\D", "", "x"), 0);
    EXPECT_EQ(key.DeleteSubKey("A"), ERROR_ACCESS_DENIED);
    platform::FailNextRegistryCall(platform::RegistryCall::Delete, ERROR_DISK_FULL);
    EXPECT_EQ(key.RecurseDeleteKey("A"), ERROR_DISK_FULL);
    EXPECT_EQ(key.RecurseDeleteKey("A"), 0);
    EXPECT_EQ(key.RecurseDeleteKey("A"), ERROR_FILE_NOT_FOUND);
}

std::vector<std::string> g_failures;

TEST_F(ClassLibraryFiles, SharedLibrariesAreLookedForInTheirOrder) {
    g_failures.clear();
    SetSharedLibraryFailureCallback([](const char* text) {
        g_failures.push_back(text);
        SetLastError(0);
    });
    const auto folderOf = [](const char* name) {
        char path[MAX_PATH] = "";
        if (const HMODULE module = LoadSharedLibrary(name)) GetModuleFileNameA(module, path, sizeof path);
        return CKorFile(path).GetDirectory();
    };
    EXPECT_EQ(folderOf("korip.dll"), platform::SharedFiles);
    EXPECT_TRUE(g_failures.empty());

    const char maker[] = "SOFTWARE\\Orvik Electronics Inc.\\Shared Files";
    CRegistryKey::SetValueAt(HKEY_LOCAL_MACHINE, maker, "D:\\own\\x.dll", "x.dll");
    CRegistryKey::SetValueAt(HKEY_LOCAL_MACHINE, maker, "D:\\all", nullptr);
    EXPECT_EQ(folderOf("x.dll"), "");
    EXPECT_EQ(GetLastError(), ERROR_MOD_NOT_FOUND);
    const char* const places[] = {"D:\\own", "D:\\all", "C:\\Program Files\\Orvik Electronics\\Shared Files",
                                  "C:\\Program Files\\Common Files\\Orvik Electronics", "C:\\Windows\\System32"};
    std::vector<std::string> expected;
    for (const std::string place : places)
        expected.push_back("Failed to load \"" + (place.ends_with("32") ? "" : place + "\\") + "x.dll\". Error 126");
    EXPECT_EQ(g_failures, expected);
    for (int i = 4; i >= 0; --i) {
        platform::InstallLibrary(platform::Library{"x.dll", places[i], {}});
        EXPECT_EQ(folderOf("x.dll"), places[i]);
    }
    EXPECT_EQ(folderOf("C:\\Windows\\System32\\x.dll"), ""); // a path is the only place
    SetSharedLibraryFailureCallback(nullptr);

    EXPECT_EQ(GetSharedFolderPath(HelpFolder), "C:\\Program Files\\Orvik Electronics\\Help\\");
    EXPECT_EQ(GetSharedFolderPath(3), "");
    std::string text = "before";
    EXPECT_EQ(ReadMachineString("SOFTWARE\\New", nullptr, text), static_cast<int>(ERROR_PATH_NOT_FOUND));
    EXPECT_EQ(ReadMachineString("SOFTWARE\\New", nullptr, text), static_cast<int>(ERROR_FILE_NOT_FOUND));
    CRegistryKey key;
    key.CreateMachine("SOFTWARE\\New");
    key.SetDword(1, "Number");
    EXPECT_EQ(ReadMachineString("SOFTWARE\\New", "Number", text), -1);
    EXPECT_EQ(text, "before");
}

TEST_F(ClassLibraryFiles, BmpDumps) {
    CImageInfo lineArt(10, 2, 3, 1, 1, 0);
    lineArt.SetBit(9, 0, 1);
    lineArt.SetPolarity(true);
    ASSERT_TRUE(lineArt.SaveBmp("C:\\a.bmp"));
    std::string file = FileContent("C:\\a.bmp");
    EXPECT_EQ(file.size(), 74u);
    EXPECT_EQ(Number(file, 2, 4), 74u);
    EXPECT_EQ(Number(file, 10, 4), 62u);
    EXPECT_EQ(Number(file, 54, 4), 0xFFFFFFu);   // 0 is white
    EXPECT_EQ(Number(file, 62 + 8, 2), 0x4000u); // the top line comes last

    for (const int order : {0, 1}) { // by pixels, by planes
        CImageInfo colour = CImageInfo::Aligned(3, 2, 8, 3, order);
        colour.FillRect({2, 1, 1, 1}, 1, 2, 3);
        ASSERT_TRUE(colour.SaveBmp("C:\\b.bmp"));
        file = FileContent("C:\\b.bmp");
        EXPECT_EQ(file.size(), 54u + 2 * 12);
        EXPECT_EQ(Number(file, 54 + 6, 3), 0x010203u); // blue first
    }
    EXPECT_FALSE(CImageInfo::Aligned(3, 2, 16, 1, 0).SaveBmp("C:\\c.bmp"));
    EXPECT_FALSE(lineArt.SaveBmp("C:\\none\\x.bmp"));
    platform::FailNextFileCall(platform::FileCall::Write, ERROR_DISK_FULL);
    EXPECT_FALSE(lineArt.SaveBmp("C:\\a.bmp"));
}

TEST_F(ClassLibraryFiles, TiffDumps) {
    CImageInfo grey = CImageInfo::Aligned(4, 2, 16, 1, 0);
    grey.SetResolution(300, 200);
    grey.SetWord(3, 1, 0xABCD);
    ASSERT_TRUE(grey.SaveTiff("C:\\a.tif"));
    const std::string file = FileContent("C:\\a.tif");
    EXPECT_EQ(file.size(), 256u + 16);
    EXPECT_EQ(Number(file, 256 + 14, 2), 0xBCD0u);
    std::map<int, unsigned> tags;
    for (std::size_t at = 10; at < 10 + 12 * Number(file, 8, 2); at += 12)
        tags[Number(file, at, 2)] = Number(file, at + 8, 4);
    EXPECT_THAT(tags, testing::ElementsAre(testing::Pair(254, 0), testing::Pair(256, 4), testing::Pair(257, 2),
                                           testing::Pair(258, 16), testing::Pair(259, 1), testing::Pair(262, 1),
                                           testing::Pair(273, 256), testing::Pair(277, 1), testing::Pair(279, 16),
                                           testing::Pair(282, 160), testing::Pair(283, 168), testing::Pair(296, 2)));
    EXPECT_EQ(Number(file, 154, 4), 0u);
    EXPECT_EQ(Number(file, 160, 4), 300u);
    EXPECT_EQ(Number(file, 168, 4), 200u);

    CImageInfo planes = CImageInfo::Aligned(3, 2, 8, 3, 1);
    planes.FillRect({1, 1, 1, 1}, 1, 2, 3);
    ASSERT_TRUE(planes.SaveTiff("C:\\b.tif"));
    EXPECT_EQ(Number(FileContent("C:\\b.tif"), 256 + 9 + 3, 3), 0x030201u); // pixel by pixel
}

TEST_F(ClassLibraryFiles, HistogramsCountThePixelsOnly) {
    CImageInfo grey(5, 8, 3, 8, 1, 0);
    grey.PadLineTails(9);
    grey.FillRect({1, 1, 2, 2}, 200, 0, 0);
    CImageHistogram histogram;
    const unsigned* bins = histogram.Compute(grey);
    EXPECT_EQ(histogram.GetBinCount(), 256u);
    EXPECT_EQ(bins[0], 11u);
    EXPECT_EQ(bins[200], 4u);
    EXPECT_EQ(bins[9], 0u);
    ASSERT_TRUE(histogram.SaveText("C:\\h.txt"));
    EXPECT_TRUE(FileContent("C:\\h.txt").starts_with("11\n0\n"));

    CImageInfo deep = CImageInfo::Aligned(2, 1, 16, 1, 0);
    deep.SetWord(1, 0, 0xF123);
    bins = histogram.Compute(deep, 12);
    EXPECT_EQ(histogram.GetBinCount(), 4096u);
    EXPECT_EQ(bins[0x123], 1u);
}

} // namespace
