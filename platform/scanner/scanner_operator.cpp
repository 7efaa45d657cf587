// What the operator and the tests do to the scanner and see of it. The host's side is in scanner.cpp.
#include <utility>

#include "platform/scanner/scanner.h"

namespace platform {

void Scanner::AddSheet(Sheet sheet) {
    const std::lock_guard lock(m_Lock);
    m_Path.AddSheet(std::move(sheet));
}

void Scanner::AddSheets(std::vector<Sheet> sheets) {
    for (Sheet& sheet : sheets) {
        AddSheet(std::move(sheet));
    }
}

void Scanner::EmptyFeeder() {
    const std::lock_guard lock(m_Lock);
    m_Path.EmptyFeeder();
}

void Scanner::HoldKeys(PanelKeys keys) {
    const std::lock_guard lock(m_Lock);
    m_HeldKeys = keys;
}

void Scanner::PressKeys(PanelKeys keys) {
    const std::lock_guard lock(m_Lock);
    m_PressedKeys.push_back(keys);
}

void Scanner::SetFault(Fault fault) {
    const std::lock_guard lock(m_Lock);
    m_Faults.push_back(std::move(fault));
}

void Scanner::SetUnitAttention() {
    const std::lock_guard lock(m_Lock);
    m_UnitAttention = true;
}

void Scanner::SetNotReady(int times) {
    const std::lock_guard lock(m_Lock);
    m_NotReady = times;
}

void Scanner::SetHardwareError(std::uint32_t code) {
    const std::lock_guard lock(m_Lock);
    m_HardwareError = code;
}

void Scanner::SetDelay(int milliseconds) {
    const std::lock_guard lock(m_Lock);
    m_Delay = milliseconds;
}

int Scanner::Delay() const {
    const std::lock_guard lock(m_Lock);
    return m_Delay;
}

void Scanner::BeforeCommand(std::function<void(const std::string& name)> action) {
    const std::lock_guard lock(m_Lock);
    m_BeforeCommand = std::move(action);
}

void Scanner::SetLine(Line line) {
    const std::lock_guard lock(m_Lock);
    m_Line = std::move(line);
}

std::vector<CommandRecord> Scanner::Commands() const {
    const std::lock_guard lock(m_Lock);
    return {m_Commands.begin(), m_Commands.end()};
}

std::string Scanner::CommandNames() const {
    const std::lock_guard lock(m_Lock);
    std::string names;
    for (const CommandRecord& command : m_Commands) {
        names += (names.empty() ? "" : ", ") + command.name;
    }
    return names;
}

void Scanner::ForgetCommands() {
    const std::lock_guard lock(m_Lock);
    m_Commands.clear();
}

std::vector<EjectedSheet> Scanner::Ejected() const {
    const std::lock_guard lock(m_Lock);
    return m_Path.Ejected();
}

} // namespace platform
