// A host that keeps all that it is told of a page
#pragma once
#include "host/next_module.h"
#include "tests/linked_driver.h"
#include <algorithm>
#include <atomic>
#include <optional>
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

class PageHost : public LinkedDriver {
public:
    enum { NoPaper = 1, Paper = 2 };

    explicit PageHost(host::ModuleEntry entry = nullptr) : LinkedDriver(entry) {
        Start();
        m_Next.emplace(*this, [this](const host::Told& told) {
            if (m_Reader == std::this_thread::get_id()) page.told.push_back(told);
        });
    }

    int AskForPaper() { // Paper, NoPaper or the error
        int answer = -1;
        const int result = Send(Message::IsPaperLoaded, 1, &answer);
        return result < 0 ? result : answer;
    }
    // 0, or the error that ended the page
    int OpenPage() {
        host::ModuleRecord level{};
        m_Reader = std::this_thread::get_id();
        page = {};
        for (const Message message : {Message::NewStack, Message::NewPage, Message::NewZone})
            if (const int error = Send(message, 0, &level); error < 0) return error;
        return Send(Message::ForwardTags);
    }
    int ReadData() {
        for (;;) {
            const int answer = host::ReadBlock(*this, page.data);
            if (const int code = ErrorCode(answer)) return code == host::EndOfZone ? 0 : code;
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

    DeliveredPage page; // the last one

private:
    // What another thread sets meanwhile is passed on too, and is no fact of the page.
    std::atomic<std::thread::id> m_Reader = std::this_thread::get_id();
    std::optional<host::NextModule> m_Next;
};
