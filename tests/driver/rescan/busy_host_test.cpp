// Between the question for paper and its page, and between two pages, a host may do anything: no side is lost by it
#include "driver/scan/measure_sheet.h"
#include "tests/driver/rescan/marked_sheets.h"
#include "tests/thrown_code.h"
#include <span>

namespace {
// The host acts before each question for paper, behind it, before the next ... "1f 2b": the pages that it gets
using Act = std::function<void(MarkedScans& host, int moment)>;
std::string ScanWith(const std::string& settings, const Act& act) {
    MarkedScans host(settings);
    host.Feed({{1, 2}, {0, 3}, {4, 0}, {5, 6}});
    std::string pages;
    for (int moment = 0;;) {
        act(host, moment++);
        if (host.AskForPaper() != host.Paper) break;
        act(host, moment++);
        const int result = host.ScanPage();
        pages += (pages.empty() ? "" : " ") +
                 (result == 0 ? std::to_string(NumberOn(host.page)) + "fb"[host.page.Tag("LastPageSide")]
                              : std::to_string(result));
        if (result != 0) break;
    }
    EXPECT_EQ(host.SheetsOut(), "12 03 40 56");
    return pages;
}

template <class Change> Act Once(int when, Change change) {
    return [=](MarkedScans& host, int moment) {
        if (moment == when) change(host);
    };
}

// In the first form, a side that was judged lies in the driver. In the others the scanner keeps the sheet.
struct Form {
    const char *settings, *pages;
};
constexpr Form Forms[] = {{"TagBlankSkip=1", "1f 2b 3b 4f 5f 6b"},
                          {"TagBlankSkip=1, BitsPerSample=8", "1f 2b 3b 4f 5f 6b"},
                          {"ScanType=4, BitsPerSample=8, FilterEnhancedColor=1", "1f 2b 0f 3b 4f 0b 5f 6b"},
                          {"ScanType=4", "1f 2b 0f 3b 4f 0b 5f 6b"}};

TEST(BusyHost, GetsEachSideWhateverItChanges) {
    constexpr std::pair<const char*, const char*> changes[] = {
        {"XResolution=150", "XResolution=100"}, {"SamplesPerPixel=3", "SamplesPerPixel=1"},
        {"ImageWidth=320", "ImageWidth=413"},   {"XPosition=6", "XPosition=0"},
        {"BarcodeEnable=1", "BarcodeEnable=0"}, {"RecognizeDirection=1", "RecognizeDirection=0"},
        {"TagAutoSize=1", "TagAutoSize=0"}};
    for (const auto& [settings, pages] : Forms) {
        for (const auto& [on, off] : changes) {
            SCOPED_TRACE(std::string(settings) + "; " + on);
            const Act change = [&](MarkedScans& host, int moment) { host.SetNumbers(moment % 2 ? on : off); };
            EXPECT_EQ(ScanWith(settings, change), pages);
        }
        for (const int start : {1, 2}) {
            SCOPED_TRACE(settings + std::string("; scan ahead from ") + std::to_string(start));
            EXPECT_EQ(ScanWith(settings, Once(start, [](MarkedScans& host) { host.Set("ScanAhead", 1); })), pages);
        }
    }
}

// The question has begun the batch with the settings before.
TEST(BusyHost, GetsTheFirstSheetOfABatchWhateverItChanges) {
    for (const auto& [settings, pages] : std::span(Forms).first(2)) {
        const auto change = [](MarkedScans& host) { host.SetResolution(150); };
        EXPECT_EQ(ScanWith(settings + std::string(", ScanAhead=1, ScanAheadMaxPages=0"), Once(1, change)), pages);
    }
}

// Without blank skip, a scan takes the fronts only.
TEST(BusyHost, GetsBothSidesOfASheetThatWasScannedForThem) {
    for (const auto& [settings, pages] : std::span(Forms).first(2))
        for (const int start : {1, 2, 3, 5}) {
            SCOPED_TRACE(settings + std::string(" at ") + std::to_string(start));
            const Act change = [&](MarkedScans& host, int moment) { host.Set("TagBlankSkip", moment != start); };
            EXPECT_EQ(ScanWith(settings, change), pages);
        }
}

// The first sheet comes as it was scanned, the next ones as is set by then. The white back lies between them.
TEST(BusyHost, NeedNotAskForPaperAgain) {
    constexpr std::pair<const char*, const char*> changes[] = {{"BitsPerSample=8", "45632"},
                                                               {"SamplesPerPixel=3", "45632"},
                                                               {"XResolution=150", "45632"},
                                                               {"TagBlankSkip=0", "453"},
                                                               {"WindowCountFront=2", "45533"}, // without blank skip
                                                               {"WindowCountFront=2, ScanAhead=1", "45533"}};
    for (const auto& [change, pages] : changes) {
        MarkedScans host("TagBlankSkip=1");
        host.Feed({{4, 0}, {5, 6}, {3, 2}});
        EXPECT_EQ(host.AskForPaper(), host.Paper);
        host.SetNumbers(change);
        std::string numbers;
        while (host.ScanPage() == 0) numbers += std::to_string(NumberOn(host.page));
        EXPECT_EQ(numbers, pages) << change;
    }
}

// It may only want to know whether there is something to scan, or not even that.
TEST(BusyHost, MayEndAStackWithoutAPage) {
    const auto openAndEndStack = [](MarkedScans& host, int) {
        host::ModuleRecord level{};
        host.Send(Message::NewStack, 0, &level);
        host.Send(Message::EndStack);
    };
    for (const auto& [settings, pages] : Forms)
        for (const char* const others : {"PatchcodeEnable=1", "PatchcodeEnable=1, ScanAhead=1", "ScanAhead=1"})
            EXPECT_EQ(ScanWith(settings + std::string(", ") + others, openAndEndStack), pages) << settings << others;
}

// The scanner is told to stop, and the feeder is not empty.
TEST(BusyHost, MayEndScanningAhead) {
    for (const auto& [settings, pages] : Forms)
        for (const char* const others : {"", ", PatchcodeEnable=1", ", ScanAheadMaxPages=3"})
            for (const int end : {1, 2, 5}) {
                SCOPED_TRACE(settings + std::string(others) + " at " + std::to_string(end));
                const Act endAhead = Once(end, [](MarkedScans& host) { host.Set("ScanAhead", 0); });
                EXPECT_EQ(ScanWith(settings + std::string(", ScanAhead=1") + others, endAhead), pages);
            }
}

// Whatever the scan that is still on its way tells of separators
TEST(BusyHost, KeepsTheModeOfSeparationThatItChooses) {
    for (const char* const settings : {"TagBlankSkip=1", "TagBlankSkip=1, ScanAhead=1, ScanAheadMaxPages=0"}) {
        const auto choose = [&](MarkedScans& host, int moment) {
            if (moment == 2) host.Set("DetectJobSep", 1);
            if (moment > 2) {
                EXPECT_EQ(host.Get("DetectJobSep"), 1) << settings << " at " << moment;
            }
        };
        EXPECT_EQ(ScanWith(settings, choose), Forms[0].pages);
    }
}

// However far its scan has come
TEST(BusyHost, DropsTheWholeSheetWithAPageThatItDoesNotReadToItsEnd) {
    for (const bool asks : {false, true}) {
        MarkedScans host("TagBlankSkip=1, BitsPerSample=8");
        host.Feed({{1, 2}, {3, 4}});
        if (asks) {
            EXPECT_EQ(host.AskForPaper(), host.Paper);
        }
        EXPECT_EQ(host.OpenPage(), 0);
        EXPECT_GT(host::ReadBlock(host, host.page.data), 0);
        host.ClosePage();
        host.scanner.ForgetCommands();
        EXPECT_EQ(host.ScanNumbers(), "3f 4b") << (asks ? "asked" : "not asked");
    }
}

// It knows the size of the image, and closes the page when it has it all.
TEST(BusyHost, NeedNotAskForMoreThanTheWholeImage) {
    for (const auto& [settings, pages] : Forms)
        for (const char* const feeding : {"", ", ScanAhead=1, ScanAheadMaxPages=0"}) {
            MarkedScans host(settings + std::string(feeding));
            host.Feed({{1, 2}, {0, 3}, {4, 0}, {5, 6}});
            std::string got;
            while (host.AskForPaper() == host.Paper) {
                ASSERT_EQ(host.OpenPage(), 0);
                std::vector<std::uint8_t>& data = host.page.data;
                const size_t size = host.page.LineBytes() * host.page.Tag("ImageLength");
                for (int count = 1; count > 0 && data.size() < size;) {
                    std::uint8_t block[60'000];
                    count = host.Send(Message::Data, std::min(sizeof block, size - data.size()), block);
                    data.insert(data.end(), block, block + std::max(count, 0));
                }
                host.ClosePage();
                got += (got.empty() ? "" : " ") + std::to_string(NumberOn(host.page)) +
                       "fb"[host.page.Tag("LastPageSide")];
            }
            EXPECT_EQ(got, pages) << settings << feeding;
        }
}

TEST(BusyHost, ChangesNothingByWhatIsSoAlready) {
    const std::pair<const char*, void (*)(MarkedScans&, const char*)> acts[] = {
        {"width", [](MarkedScans& host, const char*) { host.Set("ImageWidth", host.Get("ImageWidth")); }},
        {"no scan ahead", [](MarkedScans& host, const char*) { host.Set("ScanAhead", 0); }},
        {"paper?", [](MarkedScans& host, const char*) { host.Get("DocumentDetected"); }},
        {"all again", [](MarkedScans& host, const char* settings) {
             host.Send(Message::SetDefault);
             host.SetAll(settings);
         }}};
    for (const auto& [settings, pages] : Forms)
        for (const auto& [name, act] : acts)
            for (const bool isAsked : {false, true}) {
                SCOPED_TRACE(std::string(settings) + "; " + name + (isAsked ? " behind questions" : " before them"));
                const Act repeat = [&](MarkedScans& host, int moment) {
                    if (moment % 2 == isAsked) act(host, settings);
                };
                EXPECT_EQ(ScanWith(settings, repeat), pages);
            }
}

TEST(BusyHost, MayLeaveAnotherWindowSelected) {
    for (const auto& [settings, pages] : Forms)
        for (const int start : {0, 1, 2}) {
            SCOPED_TRACE(settings + std::string(" at ") + std::to_string(start));
            const auto select = [](MarkedScans& host) { host.SetNumbers("Window=-1, XResolution=150"); };
            EXPECT_EQ(ScanWith(settings, Once(start, select)), pages);
        }
}

// The first front is out, but its scan may still run: one that cannot skip blank sides, as they differ in their form.
TEST(BusyHost, MayChooseBlankSkipBehindSidesThatDiffer) {
    const auto choose = [](MarkedScans& host) { host.SetNumbers("Window=0, ScanType=3, TagBlankSkip=1"); };
    EXPECT_EQ(ScanWith("ScanType=4, Window=-1, XResolution=150, Window=0", Once(2, choose)), "1f 2b 3b 4f 5f 6b");
}

// The sheet in work keeps its order.
TEST(BusyHost, MayTurnTheOrderOfTheSides) {
    constexpr const char* pages[] = {"1f 2b 3b 4f 6b 5f", "1f 2b 3b 4f 6b 5f", "1f 2b 3b 0f 0b 4f 6b 5f",
                                     "1f 2b 3b 0f 0b 4f 6b 5f"};
    for (const Form& form : Forms) {
        const auto turn = [](MarkedScans& host) { host.Set("ReverseScanType", 1); };
        EXPECT_EQ(ScanWith(form.settings, Once(2, turn)), pages[&form - Forms]);
    }
}

TEST(BusyHost, CannotMeasureASheetWhilePagesAreToCome) {
    const auto measure = [](MarkedScans& host) {
        EXPECT_EQ(ThrownCode([&] { DetectCustomPageSize(host.Inside()); }), PixError::DriverBusy);
    };
    for (const auto& [settings, pages] : Forms)
        for (const int start : {2, 3}) EXPECT_EQ(ScanWith(settings, Once(start, measure)), pages);
}
} // namespace
