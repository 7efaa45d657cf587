// What the operator and the tests do to the scanner and see of it. The host's side is in scanner.cpp.
#include <utility>

#include "platform/scanner/scanner.h"

namespace platform {

void Scanner::AddSheet(Sheet sheet) {
    const std::lock_guard lock(mutex_);
    path_.AddSheet(std::move(sheet));
}

void Scanner::AddSheets(std::vector<Sheet> sheets) {
    for (Sheet& sheet : sheets) {
        AddSheet(std::move(sheet));
    }
}

void Scanner::EmptyFeeder() {
    const std::lock_guard lock(mutex_);
    path_.EmptyFeeder();
}

void Scanner::HoldKeys(PanelKeys keys) {
    const std::lock_guard lock(mutex_);
    heldKeys_ = keys;
}

void Scanner::PressKeys(PanelKeys keys) {
    const std::lock_guard lock(mutex_);
    pressedKeys_ = keys;
}

void Scanner::SetFault(Fault fault) {
    const std::lock_guard lock(mutex_);
    faults_.push_back(std::move(fault));
}

void Scanner::SetUnitAttention() {
    const std::lock_guard lock(mutex_);
    unitAttention_ = true;
}

void Scanner::SetNotReady(int times) {
    const std::lock_guard lock(mutex_);
    notReady_ = times;
}

void Scanner::SetHardwareError(std::uint32_t code) {
    const std::lock_guard lock(mutex_);
    hardwareError_ = code;
}

void Scanner::SetDelay(int milliseconds) {
    const std::lock_guard lock(mutex_);
    delay_ = milliseconds;
}

int Scanner::Delay() const {
    const std::lock_guard lock(mutex_);
    return delay_;
}

void Scanner::BeforeCommand(std::function<void(const std::string& name)> action) {
    const std::lock_guard lock(mutex_);
    beforeCommand_ = std::move(action);
}

void Scanner::SetLine(Line line) {
    const std::lock_guard lock(mutex_);
    line_ = std::move(line);
}

std::vector<CommandRecord> Scanner::Commands() const {
    const std::lock_guard lock(mutex_);
    return {commands_.begin(), commands_.end()};
}

std::string Scanner::CommandNames() const {
    const std::lock_guard lock(mutex_);
    std::string names;
    for (const CommandRecord& command : commands_) {
        names += (names.empty() ? "" : ", ") + command.name;
    }
    return names;
}

void Scanner::ForgetCommands() {
    const std::lock_guard lock(mutex_);
    commands_.clear();
}

std::vector<EjectedSheet> Scanner::Ejected() const {
    const std::lock_guard lock(mutex_);
    return path_.Ejected();
}

} // namespace platform
