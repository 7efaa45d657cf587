// What the files of korip have in common. Each of them adds its own exports to the library.
#include "platform/library_table.h"
#include "platform/makers/korip_errors.h"

namespace {
thread_local korip::Error t_LastError = korip::NoError;

int LastError() { return t_LastError; }

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {korip::FileName, platform::SharedFiles, {platform::Export(korip::IpGetLastError, LastError)}});
} // namespace

void korip::SetError(Error error) { t_LastError = error; }
