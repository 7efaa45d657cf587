#include "tests/compare/telling_host.h"
#include "platform/scanner_testing.h"
#include "tests/rest.h"
#include <iostream>
#include <map>
#include <set>
#include <sstream>
#include <utility>

static host::ModuleEntry g_Driver;

static void Tell(const std::string& what, const auto& value) { std::cout << what << ": " << value << '\n'; }

static int Entry(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2) {
    if (message < int(Message::NewDriver)) return g_Driver(record, message, parameter1, parameter2); // no page's
    AwaitRest();
    const int answer = g_Driver(record, message, parameter1, parameter2);
    if (const int error = host::Driver::ErrorCode(answer))
        std::cout << "answer " << std::hex << message << std::dec << ": " << error << '\n';
    return answer;
}

TellingHost::TellingHost(const Workplace& place, host::ModuleEntry driver)
    : InstalledScanner(place), m_IsTwain(place.twain) {
    g_Driver = driver;
    Start();
}

void TellingHost::Start() {
    m_Driver.emplace(Entry);
    if (m_IsTwain) m_Driver->BecomeTwainHost();
}

void TellingHost::Restart() {
    End();
    Start();
}

static void TellSheets(const platform::Scanner& scanner) {
    constexpr const char* Ends[] = {"scanned", "jammed", "lost"};
    for (const platform::EjectedSheet& sheet : scanner.Ejected()) Tell("sheet " + sheet.name, Ends[int(sheet.end)]);
}

// Those that move paper or say what to scan. How often the driver asks for something depends on the time.
static void TellCommands(const platform::Scanner& scanner) {
    static const std::set<std::string> listed = {"WINDOW", "SCAN",  "RESCAN", "DISCARD",
                                                 "POS 0",  "POS 1", "STOP",   "GAMMA W"};
    for (const platform::CommandRecord& command : scanner.Commands()) {
        const bool isMode = command.name.starts_with("MODE") && command.name != "MODE 37"; // that sets the clock
        if (!isMode && !listed.contains(command.name)) continue;
        std::ostringstream data;
        data << (command.good ? "" : "failed ") << std::hex;
        for (const int byte : command.data) data << byte / 16 << byte % 16;
        Tell("command " + command.name, data.str());
    }
}

void TellingHost::End() {
    for (const host::TagFacts& tag : Tags().Reachable()) {
        char text[1024] = "";
        const int answer = m_Driver->Send(Message::GetText, tag.id | int(sizeof text) << 16, text);
        Tell("setting " + tag.name, answer < 0 ? std::to_string(answer) : text);
    }
    m_Driver.reset();
    TellSheets(scanner);
    TellCommands(scanner);
    scanner.ForgetCommands();
}

void TellingHost::Do(const std::function<void(TellingHost&)>& step) {
    AwaitRest();
    scanner.HoldKeys({});
    try {
        step(*this);
    } catch (const std::exception& error) {
        Tell("choice", error.what()); // that is not offered
    }
}

void TellingHost::ListChoices() {
    for (const host::TagFacts& tag : Tags().Reachable())
        if (m_Driver->Has(tag)) Tell("choice " + tag.name, m_Driver->Allowed(tag));
}

void TellingHost::Choose(const host::TagFacts& tag, int percent) {
    unsigned short count = 0;
    char text[1024] = "";
    m_Driver->Send(Message::ChoiceCount, tag.id, &count);
    m_Driver->Send(Message::ChoiceText, tag.id | (count * percent / 100) << 16, text);
    Tell("choice " + tag.name, text);
    m_Driver->Driver::Send(Message::SetText, tag.id, text);
}

int TellingHost::AskForPaper() {
    const int paper = m_Driver->AskForPaper();
    Tell("answer paper", paper);
    return paper;
}

static void TellFacts(const std::vector<host::Told>& told) {
    std::map<std::string, std::string> facts; // what was told last counts
    const auto tell = [&] {
        for (const auto& [name, value] : std::exchange(facts, {})) Tell("fact " + name, value);
    };
    for (const host::Told& fact : told) {
        const auto tag = std::ranges::find(Tags().Reachable(), fact.tag, &host::TagFacts::id);
        if (fact.message == Message::BarDataReady)
            tell();
        else if (tag != Tags().Reachable().end())
            facts[tag->name] =
                fact.message == Message::SetText ? fact.text : (std::ostringstream() << fact.number).str();
    }
    tell();
}

bool TellingHost::ReadPage(bool leavesEarly) {
    int result = m_Driver->OpenPage();
    std::vector<unsigned char>& data = m_Driver->page.data;
    if (result >= 0) result = leavesEarly ? host::ReadBlock(*m_Driver, data) : m_Driver->ReadData();
    m_Driver->ClosePage();
    TellFacts(m_Driver->page.told);
    const std::string_view bytes(reinterpret_cast<const char*>(data.data()), data.size());
    Tell("picture",
         std::to_string(bytes.size()) + " bytes, sum " + std::to_string(std::hash<std::string_view>()(bytes)));
    return result >= 0;
}

void TellingHost::ReadStack() {
    for (int failures = 0; failures < 4;) {
        const int paper = AskForPaper();
        if (paper == PageHost::NoPaper) return;
        if (paper != PageHost::Paper || !ReadPage()) ++failures;
    }
}
