// A scanning program with the whole driver
#pragma once
#include "driver/sdk_driver.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include <algorithm>
#include <gtest/gtest.h>

struct DeliveredPage {
    std::map<int, int> tags; // as the driver tells its next module
    std::vector<unsigned char> data;
    std::vector<int> blocks; // what each question for data brought

    size_t LineBytes() { return (size_t(tags[256]) * tags[277] * tags[258] + 7) / 8; }
};

class ScanningHost {
public:
    ScanningHost() : scanner((platform::Reset(), platform::TheScanner())) {
        ModuleRecord creation{PixMain, 0, nullptr, 0};
        Send(0x510, 0, &creation);
        m_Record = creation.instance;
        EXPECT_EQ(Send(0x520), 0);
        ModuleRecord next{Receive, 0, reinterpret_cast<InstanceRecord*>(this), 0};
        Send(0x110, reinterpret_cast<intptr_t>(&next));
        scanner.ForgetCommands();
    }
    ~ScanningHost() { End(); }
    ScanningHost(const ScanningHost&) = delete;
    void End() {
        if (!m_Record) return;
        EXPECT_EQ(Send(0x530), 0);
        m_Record = nullptr;
    }

    // 0 or above: an answer; else the error's code
    int Send(int message, intptr_t parameter1 = 0, const void* parameter2 = nullptr) {
        const int answer = PixMain(m_Record, message, parameter1, reinterpret_cast<intptr_t>(parameter2));
        return answer < 0 ? answer >> 16 : answer;
    }
    void Set(int id, intptr_t value) { EXPECT_EQ(Send(0x321, id, reinterpret_cast<void*>(value)), 0) << id; }
    void SetText(int id, const char* text) { EXPECT_EQ(Send(0x320, id, text), 0) << id; }
    void SetResolution(int dpi) {
        const int value[] = {dpi, 1};
        EXPECT_EQ(Send(0x322, 282, value), 0);
    }
    int Get(int id) {
        int value = -1;
        EXPECT_EQ(Send(0x310, id, &value), 0) << id;
        return value;
    }

    int AskForPaper() { // 2 paper, 1 none; or the error
        int answer = -1;
        const int result = Send(0x604, 1, &answer);
        return result < 0 ? result : answer;
    }
    // 0, or the error that ended the page
    int OpenPage() {
        ModuleRecord level{};
        page = {};
        for (const int message : {0x511, 0x512, 0x513})
            if (const int error = Send(message, 0, &level); error < 0) return error;
        return Send(0x603);
    }
    int ReadData() {
        constexpr int MostBytes = 0xFFFF;
        for (;;) {
            const size_t before = page.data.size();
            page.data.resize(before + MostBytes);
            const int answer = Send(0x602, MostBytes, &page.data[before]);
            page.data.resize(before + std::max(answer, 0));
            if (answer < 0) return answer == -4522 ? 0 : answer;
            page.blocks.push_back(answer);
        }
    }
    void ClosePage() {
        for (const int message : {0x533, 0x532, 0x531}) Send(message);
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
        while (AskForPaper() == 2) {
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
    static int Receive(InstanceRecord* self, int message, intptr_t parameter1, intptr_t parameter2) {
        auto& host = *reinterpret_cast<ScanningHost*>(self);
        if (message >= 0x511 && message <= 0x513) *reinterpret_cast<ModuleRecord*>(parameter2) = {Receive, 0, self, 0};
        if (message == 0x321) host.page.tags[parameter1 & 0xFFFF] = int(parameter2);
        if (message == 0x322) host.page.tags[parameter1 & 0xFFFF] = *reinterpret_cast<const int*>(parameter2);
        return 0;
    }
    InstanceRecord* m_Record = nullptr;
};
