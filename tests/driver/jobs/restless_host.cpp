#include "tests/driver/jobs/restless_host.h"
#include "sdklib/controls/control_names.h"
#include "tests/linked_driver.h"
#include "tests/person.h"
#include <random>
#include <set>

namespace {
std::mt19937 g_Random;
bool OneIn(unsigned count) { return g_Random() % count == 0; }

// One that cannot leave the settings alone
class Fidget {
public:
    explicit Fidget(InstanceRecord* host) : m_Host(host) {
        // Whatever a host sets goes on to the next module, which would take it for a fact of the page.
        Send(Message::GetNextModule, 0, &m_Next);
        SetNextModule({});
    }
    Fidget(const Fidget&) = delete;
    ~Fidget() { SetNextModule(m_Next); }

    void Act() {
        const auto& tags = Tags().Reachable();
        for (int touched = 0; touched < 3; ++touched) Touch(tags[g_Random() % tags.size()]);
        if (OneIn(16)) CancelDialog();
    }

private:
    int Send(Message message, int tag, const void* value = nullptr, size_t high = 0) {
        return PixMain(m_Host, int(message), intptr_t(high << 16 | unsigned(tag)), reinterpret_cast<intptr_t>(value));
    }
    int SendNumber(Message message, int tag, int number) {
        return Send(message, tag, reinterpret_cast<void*>(intptr_t(number)));
    }
    void SetNextModule(const ModuleRecord& next) {
        PixMain(m_Host, int(Message::SetNextModule), reinterpret_cast<intptr_t>(&next), 0);
    }

    void Touch(const host::TagFacts& facts) {
        const int tag = facts.id;
        char value[1024];
        if (facts.name == "DocumentDetected") return; // it moves paper
        switch (g_Random() % 3) {
        case 0:
            for (const Message question : {Message::GetLongDefault, Message::GetRationalDefault,
                                           Message::GetTextDefault, Message::GetLengthDefault, Message::ChoiceCount})
                Send(question, tag, value, sizeof value);
            return;
        case 1:
            if (SaysMoreThanItsValue(facts.name)) return;
            Send(Message::SaveValue, tag);
            Send(Message::RestoreValue, tag);
            return;
        default:
            if (!SaysMoreThanItsValue(facts.name) && IsAlikeInAllWindows(tag)) SetToItself(tag);
        }
    }
    static bool SaysMoreThanItsValue(const std::string& setting) {
        static constexpr std::string_view Names[] = {
            "EndorserIncStart", "EndorserIncStart2", // begin to count anew
            "EndorserString",                        // turns the imprinter on
            "PageSizeLegal",                         // off: back to the usual size
            "ImageWidth",       "ImageLength"};      // read as the page's, set as the area's
        return std::ranges::count(Names, setting) != 0;
    }
    // What is set for one window can go to others.
    bool IsAlikeInAllWindows(int tag) {
        const int window = IdOf("Window");
        int before = 0;
        Send(Message::GetLong, window, &before);
        std::set<std::string> values;
        for (const int each : {1, 2, -1, -2}) {
            char value[1024] = "";
            SendNumber(Message::SetLong, window, each);
            Send(Message::GetText, tag, value, sizeof value);
            values.insert(value);
        }
        SendNumber(Message::SetLong, window, before);
        return values.size() == 1;
    }
    void SetToItself(int tag) {
        constexpr unsigned short Long = 4, Rational = 5;
        unsigned short type = 0;
        int number[2] = {};
        char text[1024] = "";
        Send(Message::Type, tag, &type);
        if (type == Long && OneIn(2)) {
            if (Send(Message::GetLong, tag, number) == 0) SendNumber(Message::SetLong, tag, number[0]);
        } else if (type == Rational && OneIn(2)) {
            if (Send(Message::GetRational, tag, number) == 0) Send(Message::SetRational, tag, number);
        } else if (Send(Message::GetText, tag, text, sizeof text) == 0) {
            Send(Message::SetText, tag, text);
        }
    }

    void CancelDialog() {
        constexpr Message dialogs[] = {Message::SetDialog, Message::AreaDialog, Message::MoreDialog};
        platform::UseDialog([](HWND dialog) {
            Person person(dialog);
            for (const HWND control : person.Controls())
                if (platform::Origins(control).type == ControlClass::CheckBox && IsWindowEnabled(control))
                    SendMessageA(control, BM_CLICK, 0, 0);
            person.Cancel();
        });
        Send(dialogs[g_Random() % std::size(dialogs)], 0);
    }

    InstanceRecord* const m_Host;
    ModuleRecord m_Next{};
};
} // namespace

void restless::Begin(unsigned seed) { g_Random.seed(seed); }

int restless::Entry(InstanceRecord* host, int message, intptr_t parameter1, intptr_t parameter2) {
    const bool isAboutPages =
        message >= int(Message::NewStack) && message != int(Message::StartDriver) && message != int(Message::EndDriver);
    if (isAboutPages) Fidget(host).Act();
    return PixMain(host, message, parameter1, parameter2);
}
