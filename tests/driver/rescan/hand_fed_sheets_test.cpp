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

// What the operator puts in and presses while the driver waits, one line a wait
struct Start {
    std::vector<std::pair<int, int>> sheets;
    int keys;
};
constexpr int NewJob = PanelStart | PanelSeparation;
const std::vector<Start> BeforeThePaper = {{{}, NewJob}, {{{1, 2}, {3, 4}}, PanelStart}, {{{5, 6}}, PanelStart}},
                         AgainWithThePaper = {{{}, NewJob}, {{{1, 2}, {3, 4}}, NewJob}, {{{5, 6}}, PanelStart}},
                         WithTheSecondSheet = {{{{1, 2}}, PanelStart}, {{{0, 4}}, NewJob}, {{{5, 6}}, PanelStart}};

// A sheet may come later than the wish, and its front may be blank.
TEST(HandFedSheets, EachWishBeginsOneJob) {
    const struct {
        const char* settings;
        const std::vector<Start>& starts;
        const char* jobs;
    } cases[] = {{"ScanType=3", BeforeThePaper, "|135"},
                 {"ScanType=3", AgainWithThePaper, "|135"},
                 {"ScanType=3, TagBatchPartition=1", BeforeThePaper, "|13|5"},
                 {"ScanType=3, WindowCountFront=2", BeforeThePaper, "||113355"},
                 {"ScanType=4, WindowCountFront=2, WindowCountBack=2", WithTheSecondSheet, "1122||00445566"},
                 {"ScanType=4, BitsPerSample=8, TagAutoSize=1, Deskew=1", BeforeThePaper, "|123456"},
                 {"ScanType=4, BitsPerSample=8, TagAutoSize=1, Deskew=1", WithTheSecondSheet, "12|0456"},
                 {"TagBlankSkip=1", BeforeThePaper, "|123456"},
                 {"TagBlankSkip=1", WithTheSecondSheet, "12|456"},
                 {"TagBlankSkip=1, BitsPerSample=8, TagAutoSize=1", WithTheSecondSheet, "12|456"}};
    for (const auto& [settings, starts, jobs] : cases)
        for (const char* const ahead : {"", ", ScanAhead=1, ScanAheadMaxPages=0"}) {
            SCOPED_TRACE(settings + std::string(ahead));
            MarkedScans host("ManualFeedEx=2, TagBatchPartition=2, DetectJobSep=1, " + std::string(settings) + ahead,
                             [] { platform::InstallLibrary(korpanel::FileName); });
            panel::WhileWaiting([&, next = std::make_shared<std::atomic<size_t>>()](int poll) {
                constexpr int ActAt = 2;
                if (poll != ActAt) return;
                if (*next == starts.size()) return panel::Press(PanelStop);
                const auto& [sheets, keys] = starts[(*next)++];
                for (const auto& [front, back] : sheets) host.scanner.AddSheet(MarkedSheet(front, back));
                panel::Press(keys);
            });
            std::string pages;
            while (pages.size() < 20 && host.AskForPaper() == host.Paper) {
                const int result = host.ScanPage();
                pages +=
                    result == PixError::BatchSeparation ? "|" : std::to_string(result ? result : NumberOn(host.page));
            }
            EXPECT_EQ(pages, jobs);
            EXPECT_EQ(host.Get("DetectJobSep"), 1);
        }
}

// Behind a wait the sheet is scanned while the host still asks for it.
TEST(HandFedSheets, GiveTheSideForWhichTheyWereScanned) {
    MarkedScans host("ManualFeedEx=2, WindowCountFront=2", [] { platform::InstallLibrary(korpanel::FileName); });
    panel::WhileWaiting([&](int poll) {
        if (poll == 1) host.scanner.AddSheet(MarkedSheet(1, 2)), panel::Press(PanelStart);
    });
    ASSERT_EQ(host.AskForPaper(), host.Paper);
    host.Set("ReverseScanType", 1); // the back alone
    EXPECT_EQ(host.ScanPage(), 0);
    EXPECT_EQ(NumberOn(host.page), 1);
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
