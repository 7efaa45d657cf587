#include "platform/makers/lvlib32.h"
#include "platform/library_table.h"
#include "platform/makers/paper_threshold.h"
#include <mutex>
#include <set>

namespace {
using namespace lvlib32;
using platform::Export;

std::mutex g_Lock;
std::set<int> g_Jobs;
int g_LastJob = 0;

int StartJob() {
    const std::lock_guard guard(g_Lock);
    g_Jobs.insert(++g_LastJob);
    return g_LastJob;
}
bool IsOpen(int job) {
    const std::lock_guard guard(g_Lock);
    return g_Jobs.contains(job);
}
int EndJob(int job) {
    const std::lock_guard guard(g_Lock);
    return static_cast<int>(g_Jobs.erase(job));
}

// The levels are found in the page.
int SetParameters(int job, const Parameters* parameters) { return IsOpen(job) && parameters->lBitsPerPixel == 8; }

int Binarize(int job, const Images* images) {
    constexpr platform::PrintLevels Levels{144, 160}; // letters are a little bolder than those of Brindle_Ex
    const int width = images->lWidth;
    return IsOpen(job) && platform::ThresholdOnPaper({images->pGrey, (width + 3) / 4 * 4, width, images->lHeight},
                                                     images->pBits, (width + 31) / 32 * 4, Levels);
}

int Version() { return 1; }

void ShowIcon() {
    CreateWindowExA(0, WindowClass, WindowTitle, WS_VISIBLE, 0, 0, 32, 32, nullptr, nullptr, nullptr, nullptr);
}
void RemoveIcon() { DestroyWindow(FindWindowA(WindowClass, WindowTitle)); }

[[maybe_unused]] const bool Registered = platform::RegisterLibrary(
    {.fileName = FileName,
     .folder = platform::SharedFiles,
     .exports = {Export(StartLMVNJOB32, StartJob), Export(SetLMVNParameter32, SetParameters),
                 Export(LMVNBinarize32, Binarize), Export(EndLMVNJOB32, EndJob), Export(LMVNVersion32, Version)},
     .attach = ShowIcon,
     .detach = RemoveIcon});
} // namespace
