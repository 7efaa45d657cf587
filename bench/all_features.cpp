// A page with all features on, against what the maker's libraries and the scanner take of that time
#include "bench/bench.h"
#include "host/page.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include <atomic>
#include <csignal>
#include <dlfcn.h>
#include <execinfo.h>
#include <span>
#include <sys/time.h>

namespace {
// Libraries and scanner are called from deep inside several threads, so their share is sampled: a tick of processor
// time is theirs when, going outward from where it struck, the platform comes before this program.
class PlatformShare {
public:
    PlatformShare() {
        m_Count = 0;
        backtrace(m_Stacks[0].frames, 1); // loads the unwinder, which a signal's handler must not do
        struct sigaction action {};
        action.sa_handler = Sample;
        action.sa_flags = SA_RESTART;
        sigaction(SIGPROF, &action, nullptr);
        SetInterval(1000);
    }
    ~PlatformShare() { SetInterval(0); }

    double Stop() {
        SetInterval(0);
        const void* const platform = ModuleOf(reinterpret_cast<void*>(&platform::Reset));
        const void* const program = ModuleOf(reinterpret_cast<void*>(&Sample));
        const int count = std::min<int>(m_Count, MostSamples);
        int theirs = 0;
        for (const Stack& stack : std::span(m_Stacks, count))
            for (int frame = OwnFrames; frame < stack.depth; ++frame) {
                const void* const module = ModuleOf(stack.frames[frame]);
                theirs += module == platform;
                if (module == platform || module == program) break;
            }
        return double(theirs) / count;
    }

private:
    static constexpr int MostSamples = 20'000, Depth = 24, OwnFrames = 2;
    struct Stack {
        void* frames[Depth];
        int depth;
    };
    static void Sample(int) {
        if (const int index = m_Count++; index < MostSamples)
            m_Stacks[index].depth = backtrace(m_Stacks[index].frames, Depth);
    }
    static void SetInterval(int microseconds) {
        const itimerval timer{{0, microseconds}, {0, microseconds}};
        setitimer(ITIMER_PROF, &timer, nullptr);
    }
    static const void* ModuleOf(void* address) {
        Dl_info info{};
        dladdr(address, &info);
        return info.dli_fbase;
    }
    static inline Stack m_Stacks[MostSamples];
    static inline std::atomic<int> m_Count;
};

double GetRatio(const char* samples) {
    platform::Reset();
    host::Driver driver(PixMain);
    driver.Start();
    const host::TagList tags(PROJECT_FOLDER "/host/tags.tsv");
    driver.Set(tags.Find("SamplesPerPixel"), samples);
    driver.Set(tags.Find("BitsPerSample"), "8");
    driver.Set(tags.Find("XResolution"), "300");
    for (const char* feature :
         {"TagAutoSize", "Deskew", "TagBlankSkip", "RecognizeDirection", "PatchcodeEnable", "BarcodeEnable"})
        driver.Set(tags.Find(feature), "1");
    const platform::Sheet formWithBarcode = platform::SheetsFromFolder(PROJECT_FOLDER "/samples").at(2);
    platform::TheScanner().AddSheets(std::vector(12, formWithBarcode));

    host::PageReader reader(driver);
    host::Page page;
    reader.Read(page); // the first one finds no spare memory
    PlatformShare share;
    while (reader.Read(page)) {
    }
    return 1 / share.Stop();
}

[[maybe_unused]] const bool registered[] = {bench::Add("features.page.grey", 1.3, [] { return GetRatio("1"); }),
                                            bench::Add("features.page.colour", 1.3, [] { return GetRatio("3"); })};
} // namespace
