// The helper catches nothing here: it notes that it was asked to, and keeps its bytes.
#include "platform/makers/tarnix.h"
#include "platform/library_table.h"
#include "platform/reset.h"

#include <array>
#include <cstring>
#include <mutex>

namespace {

struct State {
    bool hasHandler = false;
    bool checksMultiStart = true;
    std::array<unsigned char, 8> kept{};
};
std::mutex g_Lock;
State g_State;

int SetHandler(int first, int second, int third) {
    const std::lock_guard guard(g_Lock);
    g_State.hasHandler = first && second && third;
    return 1;
}

int Copy(void* target, const void* source, int size) {
    if (size != sizeof g_State.kept) return 0;
    const std::lock_guard guard(g_Lock);
    std::memcpy(target, source, sizeof g_State.kept);
    return 1;
}
int Save(const void* record, int size) { return Copy(g_State.kept.data(), record, size); }
int Restore(void* record, int size) { return Copy(record, g_State.kept.data(), size); }

int IsMultiStartChecked() {
    const std::lock_guard guard(g_Lock);
    return g_State.checksMultiStart;
}

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {.fileName = tarnix::FileName,
     .folder = platform::SharedFiles,
     .exports = {platform::Export(tarnix::TxSetExceptionHandler, SetHandler),
                 platform::Export(tarnix::TxSaveBuffer, Save), platform::Export(tarnix::TxRestoreBuffer, Restore),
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
