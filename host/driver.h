// The scanner driver as a scanning program sees it: a module with one function, spoken to by numbered messages
#pragma once
#include "host/messages.h"
#include "host/tag_list.h"
#include <cstdint>
#include <memory>
#include <stdexcept>
#include <string>
#include <vector>

struct InstanceRecord; // the driver's own

namespace host {

using ModuleEntry = int (*)(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2);
struct ModuleRecord {
    ModuleEntry entry;
    intptr_t unused;
    InstanceRecord* instance;
    intptr_t unused2;
};

constexpr int EndOfZone = -4522;
constexpr int NoPage = -4401;
constexpr int BatchSeparation = -4464; // in place of a page
constexpr int WrongValue = -4501;
constexpr int Cancelled = -4526;

struct DriverError : std::runtime_error {
    DriverError(int errorCode, const std::string& text) : std::runtime_error(text), code(errorCode) {}
    int code;
};

class Driver {
public:
    explicit Driver(const std::string& moduleFile);
    explicit Driver(ModuleEntry entry); // of a module that is loaded already
    ~Driver();
    Driver(const Driver&) = delete;

    void Start(); // finds the scanner
    int End();    // the driver's answer; the destructor ends a driver that is left
    InstanceRecord* Record() const { return m_Record; }
    void SetNextModule(const ModuleRecord& module);

    int Send(Message message, intptr_t parameter1 = 0, const void* parameter2 = nullptr); // throws the driver's errors
    int Ask(Message message, intptr_t parameter1 = 0, const void* parameter2 = nullptr);  // answers them
    int Check(int answer);                                                                // throws when it is an error
    static int ErrorCode(int answer);                                                     // 0: none

    bool Has(const TagFacts& tag);
    std::string Get(const TagFacts& tag);
    int GetLong(const TagFacts& tag);
    int GetLongDefault(const TagFacts& tag);                 // with the other settings as they are
    void Set(const TagFacts& tag, const std::string& value); // the text that a user reads in a choice
    std::string Allowed(const TagFacts& tag);                // "Off, On", "0 to 255", or nothing when any text will do

private:
    struct Choices;
    Choices GetChoices(const TagFacts& tag);
    std::string GetChoiceText(const TagFacts& tag, int entry);

    void Create();

    std::unique_ptr<void, int (*)(void*)> m_Module; // loaded for as long as the driver lives
    ModuleEntry m_PixMain;
    InstanceRecord* m_Record = nullptr;
};

} // namespace host
