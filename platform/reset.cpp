#include "platform/reset.h"

#include "platform/scanner_testing.h"
#include "platform/testing.h"

namespace {

void ClearFaults() {
    platform::FailAllocation(0);
    platform::WriteShort(0);
    for (const auto call :
         {platform::FileCall::Create, platform::FileCall::Read, platform::FileCall::Write, platform::FileCall::Step})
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
    ResetScanners();
    ResetPanel();
    ResetHostDescription();
    ResetHelper();
    ResetErrorTexts();
}

} // namespace platform
