// A scanning program with the whole driver
#pragma once
#include "driver/sdk_driver.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include "tests/driver/page_host.h"
#include "tests/scanned_pages.h"
#include <gtest/gtest.h>

inline platform::Bitmap PictureOf(const DeliveredPage& delivered) {
    return PictureOf(host::Page{.width = delivered.Tag("ImageWidth"),
                                .length = delivered.Tag("ImageLength"),
                                .samples = delivered.Tag("SamplesPerPixel"),
                                .bits = delivered.Tag("BitsPerSample"),
                                .photometric = delivered.Tag("PhotoMetric"),
                                .compression = delivered.Tag("Compression"),
                                .data = delivered.data});
}

class ScanningHost : FreshMachine, public PageHost {
public:
    explicit ScanningHost(const std::function<void()>& prepare = {})
        : FreshMachine(prepare), scanner(platform::TheScanner()) {
        scanner.ForgetCommands();
    }
    ~ScanningHost() { End(); }
    void End() { EXPECT_EQ(LinkedDriver::End(), 0); }
    SDK_DRIVERC& Inside() { return static_cast<SDK_DRIVERC&>(LinkedDriver::Inside()); }

    // Until the feeder is empty
    std::vector<DeliveredPage> ScanAll() {
        std::vector<DeliveredPage> pages;
        while (AskForPaper() == Paper) {
            const int result = ScanPage();
            EXPECT_EQ(result, 0);
            if (result != 0) break;
            pages.push_back(std::move(page));
        }
        return pages;
    }

    // Without those that come once a second, or as often as somebody asks for a size
    std::string TakeCommands() {
        std::string names;
        int images = 0;
        const auto endImages = [&] {
            if (images) names += " IMAGE x " + std::to_string(images);
            images = 0;
        };
        for (const platform::CommandRecord& command : scanner.Commands()) {
            if (command.name == "PANEL" || command.name == "INQ F0") continue;
            if (command.name == "IMAGE") {
                ++images;
                continue;
            }
            endImages();
            names += (names.empty() ? "" : ", ") + command.name;
        }
        endImages();
        scanner.ForgetCommands();
        return names;
    }
    // What became of the sheets: their names, with a mark behind those that were not scanned
    std::string SheetsOut() {
        std::string names;
        for (const platform::EjectedSheet& sheet : scanner.Ejected())
            names += (names.empty() ? "" : " ") + sheet.name +
                     (sheet.end == platform::SheetEnd::Scanned  ? ""
                      : sheet.end == platform::SheetEnd::Jammed ? "!"
                                                                : "?");
        return names;
    }

    platform::Scanner& scanner;
};
