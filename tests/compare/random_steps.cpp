#include "tests/compare/random_steps.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/driver/jobs/random_job.h"
#include <sstream>

namespace {
class Maker {
public:
    explicit Maker(int number) : m_Dice(number), m_Job{.place = RandomWorkplace(m_Dice)} {}

    SteppedJob Make() {
        ChooseSettings();
        for (int stacks = 1 + m_Dice.Below(3); stacks > 0; --stacks) {
            if (m_Dice.OneIn(10)) {
                Add("restart", &TellingHost::Restart);
                ChooseSettings();
            }
            for (int sheets = 1 + m_Dice.Below(4); sheets > 0; --sheets) AddSheet();
            for (int acts = m_Dice.Below(5); acts > 0; --acts) {
                if (!m_Dice.OneIn(4)) Wait();
                Act();
            }
            Wait();
            Add("read stack", &TellingHost::ReadStack);
        }
        return std::move(m_Job);
    }

private:
    void Add(const std::string& name, std::function<void(TellingHost&)> take) {
        m_Job.steps.push_back({name, std::move(take)});
    }

    std::vector<std::string> RandomSettings() {
        std::vector<std::string> settings;
        std::istringstream list(RandomJob(m_Dice, m_Job.place).Settings());
        for (std::string setting; std::getline(list >> std::ws, setting, ',');) settings.push_back(setting);
        return settings;
    }
    void ChooseSettings() {
        for (const std::string& setting : RandomSettings()) Set(setting);
        for (int more = m_Dice.Below(4); more > 0; --more) ChooseAny();
        if (m_Dice.OneIn(8)) Add("list choices", &TellingHost::ListChoices);
    }
    void Set(const std::string& setting) {
        Add(setting, [=](TellingHost& host) { host.Driver().Choose(setting); });
    }
    void ChooseAny() {
        const host::TagFacts& tag = Tags().Reachable()[m_Dice.Below(Tags().Reachable().size())];
        if (tag.name.starts_with("Config")) return; // another scanner
        const int percent = m_Dice.Below(100);
        Add(tag.name + " at " + std::to_string(percent) + '%', [=](TellingHost& host) { host.Choose(tag, percent); });
    }

    void AddSheet() {
        const JobSheet& sheet = RandomSheet(m_Dice);
        Add(std::string("sheet ") + sheet.name, [&](TellingHost& host) { host.scanner.AddSheet(sheet.Drawn()); });
    }
    void Wait() { // a stop and an empty feeder are remembered for a while
        Add("wait", [](TellingHost&) { platform::Advance(3000); });
    }

    void Act() {
        switch (m_Dice.Below(12)) {
        case 0:
        case 1:
        case 2: {
            const std::vector<std::string> settings = RandomSettings();
            return Set(settings[m_Dice.Below(settings.size())]);
        }
        case 3: return ChooseAny();
        case 4: return PressKey();
        case 5: return Fail();
        case 6: return Add("leave a page", [](TellingHost& host) { host.ReadPage(true); });
        case 7: return SendAboutSettings();
        case 8:
        case 9: return Add("ask for paper", &TellingHost::AskForPaper);
        default: return Add("read a page", [](TellingHost& host) { host.ReadPage(); });
        }
    }
    void PressKey() {
        constexpr std::pair<const char*, platform::PanelKeys> Keys[] = {
            {"stop", {.stop = true}}, {"start", {.start = true}}, {"new file", {.newFile = true}}};
        const auto [name, keys] = Keys[m_Dice.Below(std::size(Keys))];
        const std::string command = m_Dice.OneOf({"POS 1", "SCAN", "IMAGE"});
        Add(std::string(name) + " key at " + command, [=, keys = keys](TellingHost& host) {
            host.scanner.BeforeCommand([=, &scanner = host.scanner](const std::string& next) {
                if (next != command) return;
                scanner.BeforeCommand({});
                scanner.HoldKeys(keys);
                platform::Advance(1500); // the driver looks once a second
            });
        });
    }
    void Fail() {
        constexpr std::pair<const char*, platform::Sense> Senses[] = {{"jam", platform::PaperJam},
                                                                      {"cover open", platform::CoverOpen},
                                                                      {"double feed", platform::DoubleFeed},
                                                                      {"not ready", platform::NotReady}};
        const auto [name, sense] = Senses[m_Dice.Below(std::size(Senses))];
        const platform::Fault fault{.command = m_Dice.OneOf({"POS 1", "SCAN", "IMAGE", "RESCAN", "PANEL"}),
                                    .sense = sense,
                                    .time = 1 + m_Dice.Below(3)};
        Add(std::string(name) + " at " + fault.command + ' ' + std::to_string(fault.time),
            [=](TellingHost& host) { host.scanner.SetFault(fault); });
    }
    void SendAboutSettings() {
        constexpr std::pair<const char*, Message> Messages[] = {{"push settings", Message::SaveValue},
                                                                {"pop settings", Message::RestoreValue},
                                                                {"default settings", Message::SetDefault},
                                                                {"clear pages ahead", Message::ScanAheadClear}};
        const auto [name, message] = Messages[m_Dice.Below(std::size(Messages))];
        Add(name, [message = message](TellingHost& host) { host.Driver().Send(message); });
    }

    Dice m_Dice;
    SteppedJob m_Job;
};
} // namespace

SteppedJob RandomSteps(int number) { return Maker(number).Make(); }
