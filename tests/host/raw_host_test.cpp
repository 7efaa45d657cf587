// The example in the guide for hosts, which speaks to the driver without host/
#include "platform/scanner/picture_files.h"
#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <gtest/gtest.h>
#include <unistd.h>

TEST(RawHost, WritesTheFrontOfEachSheet) {
    const std::filesystem::path programs = std::filesystem::read_symlink("/proc/self/exe").parent_path(),
                                folder =
                                    std::filesystem::temp_directory_path() / ("raw-host-" + std::to_string(getpid()));
    create_directories(folder / "sheets");
    const struct {
        const char *sheet, *page;
        char shade;
    } sheets[] = {{"01-front.pgm", "page1.pgm", 90}, {"02-front.pgm", "page2.pgm", 120}};
    for (const auto& [sheet, page, shade] : sheets) // of the shape of A4
        std::ofstream(folder / "sheets" / sheet) << "P5 70 99 255 " << std::string(70 * 99, shade);
    const std::string program = "'" + (programs / "raw_host").string() + "' ";
    const std::string run = "cd " + folder.string() + " && PLATFORM_ROOT=root SCANNER_SHEETS=sheets " + program + "'" +
                            (programs.parent_path() / "TQ7730X.pxn").string() + "'";
    EXPECT_EQ(std::system(run.c_str()), 0);
    for (const auto& [sheet, page, shade] : sheets) {
        const platform::Bitmap picture = platform::ReadPictureFile(folder / page);
        EXPECT_EQ(picture.width, 2480) << page;
        EXPECT_EQ(picture.height, 3507) << page;
        EXPECT_EQ(std::ranges::count(picture.pixels, shade), std::ssize(picture.pixels)) << page;
    }
    remove_all(folder);
    const std::string wrong = program + "nowhere.pxn | grep -q 'nowhere.pxn: cannot open'";
    EXPECT_EQ(std::system(wrong.c_str()), 0);
}
