// A page of 300 dpi from the scanner to the host, against a copy of its bytes
#include "bench/bench.h"
#include "host/driver.h"
#include "platform/scanner/sheet_image.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include <algorithm>
#include <array>
#include <chrono>
#include <cstring>
#include <fstream>
#include <vector>

extern "C" int PixMain(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2);

namespace {
constexpr int Width = 2480, Length = 3507;

double Now() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

// What the driver adds to the time that the scanner takes for its picture
class Scan {
public:
    explicit Scan(int samples)
        : m_Window{.area = {0, 0, 9920, 14028}, .bitsPerPixel = 8 * samples, .colour = samples == 3},
          m_Page(size_t(Width) * Length * samples) {
        platform::Reset();
        m_Driver = std::make_unique<host::Driver>(::PixMain);
        m_Driver->Start();
        const auto set = [&](int id, const char* value) { m_Driver->Set({"", id}, value); };
        set(277, samples == 3 ? "3" : "1");
        set(258, "8");
        set(282, "300");
        set(1294, "A4");
    }
    void ReadPage() {
        using host::Message;
        platform::TheScanner().AddSheet();
        host::ModuleRecord level{};
        int answer = 0;
        m_Driver->Send(Message::NewStack, 0, &level);
        m_Driver->Send(Message::IsPaperLoaded, 1, &answer);
        m_Driver->Send(Message::NewPage, 0, &level);
        m_Driver->Send(Message::NewZone, 0, &level);
        size_t received = 0;
        for (int code = 0; !code;) {
            const size_t wanted = std::min<size_t>(m_Page.size() - received, 0xFFFF);
            const int count = m_Driver->Ask(Message::Data, int(wanted ? wanted : 1), &m_Page[wanted ? received : 0]);
            code = host::Driver::ErrorCode(count);
            received += code ? 0 : size_t(count);
        }
        for (const Message end : {Message::EndZone, Message::EndPage, Message::EndStack}) m_Driver->Send(end);
        if (received != m_Page.size()) throw std::runtime_error("The page has another size");
    }
    // Of each round, as the machine's speed changes from one to the next; the middle one counts.
    double GetRatio() {
        std::vector<unsigned char> target(m_Page.size());
        std::array<double, 31> ratios;
        for (double& ratio : ratios) {
            const double start = Now();
            ReadPage();
            const double scanned = Now();
            platform::SheetImage(platform::Sheet(), platform::Side::Front, m_Window, m_Window.area)
                .Read(m_Page.data(), m_Page.size());
            const double drawn = Now();
            std::memcpy(target.data(), m_Page.data(), m_Page.size());
            ratio = (scanned - start - (drawn - scanned)) / (Now() - drawn);
        }
        std::ranges::nth_element(ratios, ratios.begin() + ratios.size() / 2);
        return ratios[ratios.size() / 2];
    }
    double GetPeakPages() {
        ReadPage();
        const auto statusOf = [](const std::string& field) {
            std::ifstream status("/proc/self/status");
            std::string word;
            int kilobytes = 0;
            while (status >> word && word != field) {
            }
            status >> kilobytes;
            return double(kilobytes) * 1024;
        };
        std::ofstream("/proc/self/clear_refs") << 5; // forget the peak so far
        const double before = statusOf("VmRSS:");
        ReadPage();
        return (statusOf("VmHWM:") - before) / double(m_Page.size());
    }

private:
    const platform::Window m_Window; // of the same picture
    std::vector<unsigned char> m_Page;
    std::unique_ptr<host::Driver> m_Driver;
};

[[maybe_unused]] const bool registered[] = {bench::Add("driver.page.grey", 6, [] { return Scan(1).GetRatio(); }),
                                            bench::Add("driver.page.colour", 6, [] { return Scan(3).GetRatio(); }),
                                            bench::Add("driver.page.memory", 3, [] { return Scan(3).GetPeakPages(); })};
} // namespace
