// The helper catches nothing here: it notes that it was asked to.
#include "platform/makers/tarnix.h"
#include "platform/library_table.h"
#include "platform/reset.h"

#include <mutex>

namespace {

struct State {
    bool hasHandler = false;
    bool checksMultiStart = true;
};
std::mutex g_Lock;
State g_State;

int SetHandler(int first, int second, int third) {
    const std::lock_guard guard(g_Lock);
    g_State.hasHandler = first && second && third;
    return 1;
}

int IsMultiStartChecked() {
    const std::lock_guard guard(g_Lock);
    return g_State.checksMultiStart;
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({.fileName = tarnix::FileName,
                               .folder = platform::SharedFiles,
                               .exports = {platform::Export(tarnix::TxSetExceptionHandler, SetHandler),
                                           platform::Export(tarnix::TxIsMultiStartChecked, IsMultiStartChecked)},
                               .installed = false});

} // namespace

void platform::ResetHelper() {
    const std::lock_guard guard(g_Lock);
    g_State = {};
}

bool platform::HasExceptionHandler() {
    const std::lock_guard guard(g_Lock);
    return g_State.hasHandler;
}

void platform::AllowMultiStart() {
    const std::lock_guard guard(g_Lock);
    g_State.checksMultiStart = false;
}
