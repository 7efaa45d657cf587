#include "bench/page_scan.h"
#include "KorClassLib/block_memory.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include <algorithm>
#include <fstream>

extern "C" int PixMain(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2);

bench::PageScan::PageScan(const Settings& settings, size_t pageBytes, platform::Sheet sheet)
    : page(pageBytes), m_Sheet(std::move(sheet)) {
    platform::Reset();
    m_Driver = std::make_unique<host::Driver>(::PixMain);
    m_Driver->Start();
    const host::TagList tags(PROJECT_FOLDER "/host/tags.tsv");
    for (const auto& [name, value] : settings) m_Driver->Set(tags.Find(name), value);
}

void bench::PageScan::ReadStack(int pages) {
    platform::TheScanner().ForgetCommands();
    platform::TheScanner().AddSheets(std::vector(pages, m_Sheet));
    for (; pages > 0; --pages) ReadNextPage();
}

void bench::PageScan::ReadNextPage() {
    using host::Message;
    host::ModuleRecord level{};
    int answer = 0;
    m_Driver->Send(Message::NewStack, 0, &level);
    m_Driver->Send(Message::IsPaperLoaded, 1, &answer);
    m_Driver->Send(Message::NewPage, 0, &level);
    m_Driver->Send(Message::NewZone, 0, &level);
    size_t received = 0;
    for (int code = 0; !code;) {
        const size_t wanted = std::min<size_t>(page.size() - received, 0xFFFF);
        const int count = m_Driver->Ask(Message::Data, int(wanted ? wanted : 1), &page[wanted ? received : 0]);
        code = host::Driver::ErrorCode(count);
        received += code ? 0 : size_t(count);
    }
    for (const Message end : {Message::EndZone, Message::EndPage, Message::EndStack}) m_Driver->Send(end);
    if (received != page.size()) throw std::runtime_error("The page has another size");
}

double bench::PageScan::GetPeakPages() {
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
    FreeSpareBlocks();                           // they count too
    std::ofstream("/proc/self/clear_refs") << 5; // forget the peak so far
    const double before = statusOf("VmRSS:");
    ReadPage();
    return (statusOf("VmHWM:") - before) / double(page.size());
}
