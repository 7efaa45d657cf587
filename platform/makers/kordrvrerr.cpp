// The library of error texts knows those that a test has described.
#include "platform/makers/kordrvrerr.h"
#include "platform/reset.h"
#include "platform/testing.h"

#include <map>
#include <mutex>
#include <tuple>

namespace {

std::mutex g_Lock;
std::map<std::tuple<std::string, int, int>, std::string> g_Texts;

const char* FindText(const char* module, int error, int hardwareError, int) {
    const std::lock_guard guard(g_Lock);
    const auto found = g_Texts.find({module, error, hardwareError});
    return found == g_Texts.end() ? nullptr : found->second.c_str();
}

[[maybe_unused]] const bool Registered =
    platform::RegisterLibrary({.fileName = kordrvrerr::FileName,
                               .folder = platform::SharedFiles,
                               .exports = {platform::Export(kordrvrerr::KorGetMessage, FindText)},
                               .installed = false});

} // namespace

void platform::ResetErrorTexts() {
    const std::lock_guard guard(g_Lock);
    g_Texts.clear();
}

void platform::DescribeError(const std::string& module, int error, int hardwareError, const std::string& text) {
    InstallLibrary(kordrvrerr::FileName);
    const std::lock_guard guard(g_Lock);
    g_Texts[{module, error, hardwareError}] = text;
}
