// The library of error texts knows those that a test has described.
#include "platform/makers/kordrvrerr.h"
#include "platform/reset.h"
#include "platform/testing.h"

#include <map>
#include <mutex>
#include <tuple>

namespace {

std::mutex g_lock;
std::map<std::tuple<std::string, int, int>, std::string> g_texts;

const char* FindText(const char* module, int error, int hardwareError, int) {
    const std::lock_guard guard(g_lock);
    const auto found = g_texts.find({module, error, hardwareError});
    return found == g_texts.end() ? nullptr : found->second.c_str();
}

[[maybe_unused]] const bool kRegistered =
    platform::RegisterLibrary({.fileName = kordrvrerr::FileName,
                               .folder = platform::SharedFiles,
                               .exports = {platform::Export(kordrvrerr::KorGetMessage, FindText)},
                               .installed = false});

} // namespace

void platform::ResetErrorTexts() {
    const std::lock_guard guard(g_lock);
    g_texts.clear();
}

void platform::DescribeError(const std::string& module, int error, int hardwareError, const std::string& text) {
    InstallLibrary(kordrvrerr::FileName);
    const std::lock_guard guard(g_lock);
    g_texts[{module, error, hardwareError}] = text;
}
