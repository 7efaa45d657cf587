// Programs load the driver for one scan and unload it behind it.
#include "host/page.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include <dlfcn.h>
#include <filesystem>
#include <gtest/gtest.h>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#else
static void __lsan_disable() {}
#endif

static std::string ModuleFile() {
    return std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "TQ7730X.pxn";
}

TEST(Module, CanBeUnloadedAndLoadedAgain) {
    const std::string file = ModuleFile();
    platform::Reset();
    for (const char* logMode : {"0", "1", "2"}) { // the sanitizer tells of memory that a log leaves behind
        WritePrivateProfileStringA("TQ7730X", "WriteLog", logMode, "setscan.ini");
        host::Driver(file).Start();
        EXPECT_EQ(dlopen(file.c_str(), RTLD_NOW | RTLD_NOLOAD), nullptr);
    }
    char folder[MAX_PATH];
    GetTempPathA(sizeof folder, folder);
    EXPECT_TRUE(DeleteFileA((std::string(folder) + "Bexa_Driver.LOG").c_str())); // nobody keeps it open
}

TEST(Module, GivesTheNextPageBehindAJam) {
    platform::Reset();
    platform::Scanner& scanner = platform::TheScanner();
    scanner.AddSheets(std::vector<platform::Sheet>(2));
    host::Driver driver(ModuleFile());
    driver.Start();
    host::PageReader reader(driver);
    host::Page page;
    scanner.SetFault({"IMAGE", platform::PaperJam, 2});
    EXPECT_THROW(reader.Read(page), host::DriverError);
    EXPECT_TRUE(reader.Read(page));
    EXPECT_EQ(page.data.size(), page.LineBytes() * size_t(page.length));
    EXPECT_FALSE(reader.Read(page));
}

// Its own objects are gone by then: they are younger.
TEST(Module, OutlivedByADriverInAGlobalObjectAnswersWithACode) {
    static std::unique_ptr<host::Driver> driver;
    const auto scanAndExit = [] {
        __lsan_disable(); // what the driver holds goes with the process
        platform::Reset();
        driver = std::make_unique<host::Driver>(ModuleFile());
        driver->Start();
        std::exit(0);
    };
    EXPECT_EXIT(scanAndExit(), testing::ExitedWithCode(0), "");
}
