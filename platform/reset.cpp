#include "platform/reset.h"

#include "platform/faults.h"
#include "platform/root.h"

namespace {

std::vector<std::function<void()>>& Actions() {
    static auto& actions = *new std::vector<std::function<void()>>;
    return actions;
}

void ClearFaults() {
    platform::FailAllocation(0);
    platform::WriteShort(0);
    for (const auto call : {platform::FileCall::Create, platform::FileCall::Read, platform::FileCall::Write})
        platform::FailNextFileCall(call, 0);
    for (const auto call :
         {platform::RegistryCall::Create, platform::RegistryCall::Write, platform::RegistryCall::Delete})
        platform::FailNextRegistryCall(call, 0);
}

} // namespace

namespace platform {

void Reset() {
    ClearFaults();
    ResetClock();
    ResetTimers();
    ResetRoot();
    ResetModules();
    ResetSystem();
    ResetText();
    ResetRuntimes();
    ResetWindows();
    ResetDialogs();
    ResetDrawing();
    for (const auto& action : Actions()) action();
}

bool OnReset(std::function<void()> action) {
    Actions().push_back(std::move(action));
    return true;
}

} // namespace platform
