#include "host/driver.h"
#include <algorithm>
#include <cstdlib>
#include <dlfcn.h>
#include <strings.h>

namespace host {

namespace {
constexpr long RangeFlag = 0x20000, ListFlag = 0x40000;
constexpr int FirstEntry = 0xFFFF, LastEntry = 0xFFFE, Step = 0xFFFD; // instead of a number, in a range

// An identifier stands in the low word, an index or a length in the high one.
constexpr long Packed(int id, int index = 0) { return long((unsigned(index) << 16) | unsigned(id)); }
} // namespace

struct Driver::Choices {
    long flags = 0;
    std::vector<std::string> texts; // of a list
    long first = 0, last = 0, step = 0; // of a range
};

Driver::Module::Module(const std::string& file) : handle(dlopen(file.c_str(), RTLD_NOW | RTLD_LOCAL)) {
    if (!handle) throw std::runtime_error(std::string("The driver does not load: ") + dlerror());
}
Driver::Module::~Module() {
    if (handle) dlclose(handle);
}

Driver::Driver(const std::string& moduleFile)
    : m_Module(moduleFile), m_PixMain(reinterpret_cast<ModuleEntry>(dlsym(m_Module.handle, "PixMain"))) {
    if (!m_PixMain) throw std::runtime_error(moduleFile + " is no scanner driver");
    Create();
}
Driver::Driver(ModuleEntry entry) : m_PixMain(entry) { Create(); }

void Driver::Create() {
    ModuleRecord creation{m_PixMain, 0, nullptr, 0};
    Send(Message::NewDriver, 0, &creation);
    m_Record = creation.instance;
}

Driver::~Driver() {
    if (m_Record) Ask(Message::EndDriver);
}

void Driver::Start() { Send(Message::StartDriver); }

void Driver::SetNextModule(const ModuleRecord& module) {
    ModuleRecord copy = module;
    Send(Message::SetNextModule, reinterpret_cast<long>(&copy));
}

long Driver::Ask(Message message, long parameter1, void* parameter2) {
    return m_PixMain(m_Record, long(message), parameter1, reinterpret_cast<long>(parameter2));
}

long Driver::Send(Message message, long parameter1, void* parameter2) {
    return Check(Ask(message, parameter1, parameter2));
}

// An error stands in the high word, beside the number of the module that answered.
long Driver::ErrorCode(long answer) {
    if (answer >= 0) return 0;
    return answer >> 16 == -1 ? answer : answer >> 16;
}

long Driver::Check(long answer) {
    if (!ErrorCode(answer)) return answer;
    char text[256] = "";
    if (!m_Record || Ask(Message::ErrorText, answer, text) < 0 || !*text) throw DriverError(ErrorCode(answer), "The driver failed.");
    throw DriverError(ErrorCode(answer), text);
}

bool Driver::Has(const TagFacts& tag) {
    unsigned short count;
    return Ask(Message::ChoiceCount, Packed(tag.id), &count) >= 0;
}

std::string Driver::Get(const TagFacts& tag) {
    char text[1024] = "";
    Send(Message::GetText, Packed(tag.id, sizeof text), text);
    return text;
}

long Driver::GetLong(const TagFacts& tag) {
    long value = 0;
    Send(Message::GetLong, Packed(tag.id), &value);
    return value;
}

Driver::Choices Driver::GetChoices(const TagFacts& tag) {
    Choices choices;
    Send(Message::ChoiceFlags, Packed(tag.id), &choices.flags);
    if (choices.flags & RangeFlag) {
        Send(Message::ChoiceLong, Packed(tag.id, FirstEntry), &choices.first);
        Send(Message::ChoiceLong, Packed(tag.id, LastEntry), &choices.last);
        Send(Message::ChoiceLong, Packed(tag.id, Step), &choices.step);
    } else if (choices.flags & ListFlag) {
        unsigned short count = 0, length = 0;
        Send(Message::ChoiceCount, Packed(tag.id), &count);
        for (int entry = 0; entry < count; ++entry) {
            Send(Message::ChoiceTextLength, Packed(tag.id, entry), &length);
            std::string text(length + 1u, '\0');
            Send(Message::ChoiceText, Packed(tag.id, entry), text.data());
            choices.texts.emplace_back(text.c_str());
        }
    }
    return choices;
}

std::string Driver::Allowed(const TagFacts& tag) {
    const Choices choices = GetChoices(tag);
    if (choices.flags & RangeFlag) {
        const std::string range = std::to_string(choices.first) + " to " + std::to_string(choices.last);
        return choices.step > 1 ? range + " in steps of " + std::to_string(choices.step) : range;
    }
    std::string list;
    for (const std::string& text : choices.texts) list += (list.empty() ? "" : ", ") + text;
    return list;
}

void Driver::Set(const TagFacts& tag, const std::string& value) {
    const Choices choices = GetChoices(tag);
    std::string text = value;
    bool allowed = true;
    if (choices.flags & RangeFlag) {
        char* end;
        const double number = std::strtod(value.c_str(), &end);
        allowed = end != value.c_str() && !(number < double(choices.first)) && !(number > double(choices.last));
    } else if (choices.flags & ListFlag) {
        // "300" will do for "300 dpi", "A4" for "A4 - 210 x 297 mm"
        const auto isMeant = [&](const std::string& known) {
            return strncasecmp(known.c_str(), value.c_str(), value.size()) == 0 &&
                   (known.size() == value.size() || known[value.size()] == ' ');
        };
        const auto entry = std::find_if(choices.texts.begin(), choices.texts.end(), isMeant);
        allowed = entry != choices.texts.end();
        if (allowed) text = *entry;
    }
    if (!allowed)
        throw std::runtime_error(tag.name + " cannot be \"" + value + "\" now. Allowed: " + Allowed(tag) + ".");
    Send(Message::SetText, Packed(tag.id), text.data());
}

} // namespace host
