// The operator puts in one sheet after the other, and each begins a new job
#include "driver/tagdefs/feeding_tags.h"
#include "platform/makers/korpanel_operator.h"
#include "tests/driver/rescan/marked_sheets.h"

namespace panel = platform::panel;

namespace {
// Three sheets with 1 to 6 on their sides: the driver waits for each but the first. "12|34": the pages, by their
// numbers, and where the host learns of a new job
std::string ScanOneByOne(const std::string& settings, const std::function<void(MarkedScans&)>& behindSeparator) {
    constexpr int InsertAt = 2, LeaveAt = 20, MostPages = 20; // polls of one wait
    MarkedScans host(settings, [] { platform::InstallLibrary(korpanel::FileName); });
    const int pressed = PanelSeparation | (host.Get("ManualFeedEx") == PanelFeeding ? PanelStart : 0);
    host.Feed({{1, 2}});
    std::vector next = {MarkedSheet(5, 6), MarkedSheet(3, 4)};
    panel::WhileWaiting([&](int poll) {
        if (poll == LeaveAt) return panel::Press(PanelStop);
        if (poll != InsertAt || next.empty()) return;
        host.scanner.AddSheet(next.back());
        next.pop_back();
        panel::Press(pressed);
    });
    std::string jobs;
    for (int i = 0; i < MostPages && host.AskForPaper() == host.Paper; ++i) {
        const int result = host.ScanPage();
        const bool isSeparator = result == PixError::BatchSeparation;
        jobs += isSeparator ? "|" : std::to_string(result == 0 ? NumberOn(host.page) : result);
        if (isSeparator) behindSeparator(host);
    }
    EXPECT_EQ(host.SheetsOut(), "12 34 56");
    return jobs;
}

// A separator is a page of its own for the host, and the sheet that the driver has waited for is not lost behind it.
TEST(HandFedSheets, AreEachTheFirstPageOfTheirJob) {
    const std::pair<const char*, const char*> sides[] = {{"ScanType=3", "1|3|5"},
                                                         {"ScanType=4", "12|34|56"},
                                                         {"TagBlankSkip=1", "12|34|56"},
                                                         {"TagBlankSkip=1, BitsPerSample=8", "12|34|56"},
                                                         {"ScanType=4, ScanAhead=1", "12|34|56"}};
    for (const char* const feeding : {"ManualFeedEx=1, TagBatchPartition=2, ", "ManualFeedEx=2, TagBatchPartition=2, ",
                                      "ManualFeedEx=3, TagBatchPartition=1, "})
        for (const auto& [settings, jobs] : sides)
            for (const bool changesSettings : {false, true}) {
                SCOPED_TRACE(feeding + std::string(settings) + (changesSettings ? ", resolution changed" : ""));
                EXPECT_EQ(ScanOneByOne(feeding + std::string(settings),
                                       [&](MarkedScans& host) {
                                           if (changesSettings) host.SetResolution(250 - host.Get("XResolution"));
                                       }),
                          jobs);
            }
}

TEST(HandFedSheets, ChangeWhileTheDriverWaitsIsForTheNextSheet) {
    constexpr int Duplex = 2; // of the panel
    for (const char* const settings : {"ManualFeedEx=2, BitsPerSample=8, FilterEnhancedColor=1",
                                       "ManualFeedEx=3, BitsPerSample=8, FilterEnhancedColor=1",
                                       "ManualFeedEx=3, ScanAhead=1, ScanAheadMaxPages=0"}) {
        SCOPED_TRACE(settings);
        MarkedScans host(settings, [] { platform::InstallLibrary(korpanel::FileName); });
        host.Inside().m_dwPanelFlags = 0; // a model whose panel takes changes
        host.Feed({{1, 2}});
        bool isChanged = false;
        panel::WhileWaiting([&](int poll) {
            constexpr int ChangeAt = 2, LeaveAt = 20;
            if (poll == LeaveAt) return panel::Press(PanelStop);
            if (poll != ChangeAt || std::exchange(isChanged, true)) return;
            EXPECT_EQ(panel::Change(PanelControl::ScanSide, Duplex), 0);
            host.scanner.AddSheet(MarkedSheet(3, 4));
            panel::Press(PanelStart);
        });
        EXPECT_EQ(host.ScanNumbers(), "1f 3f 4b");
    }
}
} // namespace
