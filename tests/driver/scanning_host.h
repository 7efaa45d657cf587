// A scanning program with the whole driver
#pragma once
#include "driver/sdk_driver.h"
#include "host/next_module.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include "tests/linked_driver.h"
#include "tests/scanned_pages.h"
#include <algorithm>
#include <atomic>
#include <gtest/gtest.h>
#include <thread>

struct DeliveredPage {
    std::vector<host::Told> told; // all that the driver told its next module, in its order
    std::vector<unsigned char> data;
    std::vector<int> blocks; // what each question for data brought

    // What was told last of a setting; nothing: 0, or no text
    int Tag(const std::string& setting) const { return int(Last(setting).number); }
    std::string Text(const std::string& setting) const { return Last(setting).text; }
    size_t LineBytes() const {
        return (size_t(Tag("ImageWidth")) * Tag("SamplesPerPixel") * Tag("BitsPerSample") + 7) / 8;
    }

private:
    host::Told Last(const std::string& setting) const {
        const auto last = std::ranges::find(told.rbegin(), told.rend(), IdOf(setting), &host::Told::tag);
        return last == told.rend() ? host::Told{} : *last;
    }
};

inline platform::Bitmap PictureOf(const DeliveredPage& delivered) {
    constexpr int Jpeg = 6;
    const host::Page page{.width = delivered.Tag("ImageWidth"),
                          .length = delivered.Tag("ImageLength"),
                          .samples = delivered.Tag("SamplesPerPixel"),
                          .bits = delivered.Tag("BitsPerSample"),
                          .photometric = delivered.Tag("PhotoMetric"),
                          .data = delivered.data};
    EXPECT_EQ(page.IsJpeg(), delivered.Tag("Compression") == Jpeg);
    return PictureOf(page);
}

class ScanningHost : FreshMachine, public LinkedDriver {
public:
    enum { NoPaper = 1, Paper = 2 };

    explicit ScanningHost(const std::function<void()>& prepare = {})
        : FreshMachine(prepare), scanner(platform::TheScanner()) {
        EXPECT_EQ(Send(Message::StartDriver), 0);
        m_Next.emplace(*this, [this](const host::Told& told) {
            if (m_Reader == std::this_thread::get_id()) page.told.push_back(told);
        });
        scanner.ForgetCommands();
    }
    ~ScanningHost() { End(); }
    void End() { EXPECT_EQ(LinkedDriver::End(), 0); }
    SDK_DRIVERC& Inside() { return static_cast<SDK_DRIVERC&>(LinkedDriver::Inside()); }

    int AskForPaper() { // Paper, NoPaper or the error
        int answer = -1;
        const int result = Send(Message::IsPaperLoaded, 1, &answer);
        return result < 0 ? result : answer;
    }
    // 0, or the error that ended the page
    int OpenPage() {
        ModuleRecord level{};
        m_Reader = std::this_thread::get_id();
        page = {};
        for (const Message message : {Message::NewStack, Message::NewPage, Message::NewZone})
            if (const int error = Send(message, 0, &level); error < 0) return error;
        return Send(Message::ForwardTags);
    }
    int ReadData() {
        for (;;) {
            const int answer = host::ReadBlock(*this, page.data);
            if (const int code = ErrorCode(answer)) return code == PixError::EndOfZone ? 0 : code;
            page.blocks.push_back(answer);
        }
    }
    void ClosePage() {
        for (const Message message : {Message::EndZone, Message::EndPage, Message::EndStack}) Send(message);
    }
    int ScanPage() {
        int result = OpenPage();
        if (result >= 0) result = ReadData();
        ClosePage();
        return result;
    }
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
    DeliveredPage page; // the last one

private:
    // What another thread sets meanwhile is passed on too, and is no fact of the page.
    std::atomic<std::thread::id> m_Reader = std::this_thread::get_id();
    std::optional<host::NextModule> m_Next;
};
