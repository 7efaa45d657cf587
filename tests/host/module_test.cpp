// Programs load the driver for one scan and unload it behind it.
#include "host/page.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/project_files.h"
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

// Its own objects are gone by then: they are younger. Nobody has ended the scan.
TEST(Module, OutlivedByADriverInAGlobalObjectAnswersWithACode) {
    static std::unique_ptr<host::Driver> driver;
    const auto scanAndExit = [](bool fromCallback) {
        __lsan_disable(); // what the driver holds goes with the process
        platform::Reset();
        platform::Scanner& scanner = platform::TheScanner();
        scanner.AddSheets(std::vector(9, platform::Sheet{.length = platform::UnitsPerInch}));
        driver = std::make_unique<host::Driver>(ModuleFile());
        driver->Start();
        const host::TagList tags(ProjectFile("host/tags.tsv"));
        driver->Set(tags.Find("XResolution"), "100");
        driver->Set(tags.Find("ScanAhead"), "1");
        int (*const exit)() = []() -> int { std::exit(0); };
        if (fromCallback)
            driver->Send(host::Message::SetLong, tags.IdOf("YieldProc"), reinterpret_cast<const void*>(exit));
        scanner.SetDelay(1); // of each command: the threads have work for some time
        host::Page page;
        host::PageReader(*driver).Read(page);
        exit();
    };
    for (const bool fromCallback : {false, true})
        EXPECT_EXIT(scanAndExit(fromCallback), testing::ExitedWithCode(0), "") << fromCallback;
}
