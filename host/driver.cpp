#include "host/driver.h"
#include <cmath>
#include <cstdio>
#include <dlfcn.h>
#include <optional>
#include <strings.h>

#ifdef __SANITIZE_ADDRESS__
// A loaded module's thread-local variables lie on the heap. Where they begin 16 bytes into a page of memory, the
// sanitizer takes the bytes before them for their address and size, and its search for leaks crashes.
extern "C" const char* __asan_default_options() { return "intercept_tls_get_addr=0"; }
#endif

namespace host {

namespace {
constexpr int RangeFlag = 0x20000, ListFlag = 0x40000;
constexpr int FirstEntry = 0xFFFF, LastEntry = 0xFFFE, Step = 0xFFFD; // instead of a number, in a range
constexpr int ShortRange = 25; // a range of so many values is told one by one: they may have names
constexpr int TextType = 2;
const TagFacts Scanner{"Config_1", 1537, ""};

// An identifier stands in the low word, an index or a length in the high one.
constexpr int Packed(int id, int index = 0) { return int((unsigned(index) << 16) | unsigned(id)); }

// "12", "-3" or "1/500", and nothing behind it
std::optional<double> ReadNumber(const std::string& text) {
    long long numerator = 0, denominator = 1;
    int end = 0;
    const int found = std::sscanf(text.c_str(), "%lld%n/%lld%n", &numerator, &end, &denominator, &end);
    if (found < 1 || size_t(end) != text.size() || denominator == 0) return {};
    return double(numerator) / double(denominator);
}

// "300" will do for "300 dpi", "0.20" for 0.20", "A4" for "A4 - 210 x 297 mm"; a text that is the same to its end comes
// first.
const std::string* FindText(const std::vector<std::string>& texts, const std::string& value) {
    const std::string* found = nullptr;
    for (const std::string& text : texts) {
        if (strncasecmp(text.c_str(), value.c_str(), value.size()) != 0) continue;
        if (text.size() == value.size()) return &text;
        const char next = text[value.size()];
        if (!found && !value.empty() && (next == ' ' || next == '"')) found = &text;
    }
    return found;
}
} // namespace

struct Driver::Choices {
    enum Kind { Anything, Number, Range, List } kind = Anything;
    std::vector<std::string> texts; // all of a list, the first and the last of a range
    std::string stepText;
    double first = 0, last = 0, step = 0;

    bool Allow(double number) const {
        const double steps = (number - first) / step;
        return number >= first && number <= last && std::abs(steps - std::round(steps)) < 1e-6;
    }
};

Driver::Driver(const std::string& moduleFile) : m_Module(dlopen(moduleFile.c_str(), RTLD_NOW | RTLD_LOCAL), dlclose) {
    if (!m_Module) throw std::runtime_error(std::string("The driver does not load: ") + dlerror());
    m_PixMain = reinterpret_cast<ModuleEntry>(dlsym(m_Module.get(), "PixMain"));
    if (!m_PixMain) throw std::runtime_error(moduleFile + " is no scanner driver");
    Create();
}
Driver::Driver(ModuleEntry entry) : m_Module(nullptr, dlclose), m_PixMain(entry) { Create(); }

void Driver::Create() {
    ModuleRecord creation{m_PixMain, 0, nullptr, 0};
    Send(Message::NewDriver, 0, &creation);
    m_Record = creation.instance;
}

Driver::~Driver() { End(); }

int Driver::End() {
    const int answer = m_Record ? Ask(Message::EndDriver) : 0;
    m_Record = nullptr;
    return answer;
}

void Driver::Start() { Send(Message::StartDriver); }

void Driver::SetNextModule(const ModuleRecord& module) {
    ModuleRecord copy = module;
    Send(Message::SetNextModule, reinterpret_cast<intptr_t>(&copy));
}

int Driver::Ask(Message message, intptr_t parameter1, const void* parameter2) {
    return m_PixMain(m_Record, int(message), parameter1, reinterpret_cast<intptr_t>(parameter2));
}

int Driver::Send(Message message, intptr_t parameter1, const void* parameter2) {
    return Check(Ask(message, parameter1, parameter2));
}

// An error stands in the high word, beside the number of the module that answered.
int Driver::ErrorCode(int answer) {
    if (answer >= 0) return 0;
    return answer >> 16 == -1 ? answer : answer >> 16;
}

int Driver::Check(int answer) {
    if (!ErrorCode(answer)) return answer;
    char text[256] = "";
    if (!m_Record || Ask(Message::ErrorText, answer, text) < 0 || !*text)
        throw DriverError(ErrorCode(answer), "The driver failed.");
    throw DriverError(ErrorCode(answer), text);
}

bool Driver::Has(const TagFacts& tag) {
    unsigned short count = 0;
    return Ask(Message::ChoiceCount, Packed(tag.id), &count) >= 0;
}

std::string Driver::Get(const TagFacts& tag) {
    char text[1024] = "";
    Send(Message::GetText, Packed(tag.id, sizeof text), text);
    return text;
}

int Driver::GetLong(const TagFacts& tag) {
    int value = 0;
    Send(Message::GetLong, Packed(tag.id), &value);
    return value;
}

int Driver::GetLongDefault(const TagFacts& tag) {
    int value = 0;
    Send(Message::GetLongDefault, Packed(tag.id), &value);
    return value;
}

std::string Driver::GetChoiceText(const TagFacts& tag, int entry) {
    unsigned short length = 0;
    Send(Message::ChoiceTextLength, Packed(tag.id, entry), &length);
    std::string text(length + 1u, '\0');
    Send(Message::ChoiceText, Packed(tag.id, entry), text.data());
    return text.c_str();
}

Driver::Choices Driver::GetChoices(const TagFacts& tag) {
    int flags = 0;
    unsigned short count = 0, type = 0;
    Send(Message::ChoiceFlags, Packed(tag.id), &flags);
    Send(Message::ChoiceCount, Packed(tag.id), &count);
    Send(Message::Type, Packed(tag.id), &type);

    Choices choices;
    if (flags & ListFlag || (flags & RangeFlag && count > 0 && count <= ShortRange)) {
        choices.kind = Choices::List;
        for (int entry = 0; entry < count; ++entry) choices.texts.push_back(GetChoiceText(tag, entry));
    } else if (flags & RangeFlag) {
        choices.kind = Choices::Range;
        const auto read = [&](int entry) {
            int fraction[2] = {0, 1};
            Send(Message::ChoiceRational, Packed(tag.id, entry), fraction);
            return double(fraction[0]) / double(fraction[1]);
        };
        choices.first = read(FirstEntry);
        choices.last = read(LastEntry);
        choices.step = read(Step);
        choices.texts = {GetChoiceText(tag, FirstEntry), GetChoiceText(tag, LastEntry)};
        choices.stepText = GetChoiceText(tag, Step);
    } else if (type != TextType) {
        choices.kind = Choices::Number;
    }
    return choices;
}

std::string Driver::Allowed(const TagFacts& tag) {
    const Choices choices = GetChoices(tag);
    if (choices.kind == Choices::Number) return "any number";
    if (choices.kind == Choices::Range) {
        const std::string range = choices.texts[0] + " to " + choices.texts[1];
        return choices.step == 1 ? range : range + " in steps of " + choices.stepText;
    }
    std::string list;
    for (const std::string& text : choices.texts) list += (list.empty() ? "" : ", ") + text;
    return list;
}

void Driver::Set(const TagFacts& tag, const std::string& value) {
    const Choices choices = GetChoices(tag);
    const std::string* const known = FindText(choices.texts, value);
    const std::optional<double> number = ReadNumber(value);
    const bool allowed = choices.kind == Choices::Anything || known || (choices.kind == Choices::Number && number) ||
                         (choices.kind == Choices::Range && number && choices.Allow(*number));
    if (!allowed)
        throw std::runtime_error(tag.name + " cannot be \"" + value + "\" with the " + Get(Scanner) +
                                 " and the other settings. Allowed: " + Allowed(tag) + ".");
    std::string text = known ? *known : value;
    const int answer = Ask(Message::SetText, Packed(tag.id), text.data());
    if (ErrorCode(answer) == WrongValue) // of a text the driver tells no more
        throw std::runtime_error(tag.name + " cannot be \"" + value + "\". It is: " + tag.meaning + ".");
    Check(answer);
}

} // namespace host
