// The library that knows the host program: it tells what a test has described, and what drivers have added.
#include "platform/makers/korchkap.h"
#include "platform/reset.h"
#include "platform/testing.h"

#include <mutex>

namespace {

std::mutex g_lock;
HostAppInfo g_host{};

void Describe(const HostAppInfo& host) {
    const std::lock_guard guard(g_lock);
    g_host = host;
}

int Tell(HostAppInfo* host) {
    if (host->lSize != sizeof *host) return ERROR_INVALID_PARAMETER;
    const std::lock_guard guard(g_lock);
    *host = g_host;
    host->lSize = sizeof *host;
    return 0;
}

template <int HostAppInfo::*word> int Remember(int value) {
    const std::lock_guard guard(g_lock);
    g_host.*word = value;
    return 0;
}

[[maybe_unused]] const bool kRegistered = platform::RegisterLibrary(
    {.fileName = korchkap::FileName,
     .folder = platform::SharedFiles,
     .exports = {platform::Export(korchkap::GetApplicationInformationA, Tell),
                 platform::Export(korchkap::SetMultiStreamApp, Remember<&HostAppInfo::bMultiStreamApp>),
                 platform::Export(korchkap::SetBatchSepApp, Remember<&HostAppInfo::bBatchSepApp>)},
     .installed = false});

} // namespace

void platform::ResetHostDescription() { Describe({}); }

void platform::DescribeHost(const HostAppInfo& host) {
    InstallLibrary(korchkap::FileName);
    Describe(host);
}
