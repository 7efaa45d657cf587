// Programs load the driver for one scan and unload it behind it.
#include "host/driver.h"
#include "platform/testing.h"
#include <dlfcn.h>
#include <filesystem>
#include <gtest/gtest.h>

TEST(Module, CanBeUnloadedAndLoadedAgain) {
    const std::string file =
        std::filesystem::read_symlink("/proc/self/exe").parent_path().parent_path() / "TQ7730X.pxn";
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
