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
    for (int round = 0; round < 3; ++round) {
        host::Driver(file).Start();
        EXPECT_EQ(dlopen(file.c_str(), RTLD_NOW | RTLD_NOLOAD), nullptr);
    }
}
