// A host that changes its mind at any moment, and an operator who does as he likes
// For a long run: JOBS_SEED=1000 JOBS_COUNT=500 driver_rescan_tests --gtest_filter='RandomHost.*'
#include "platform/makers/korpanel_operator.h"
#include "tests/driver/rescan/marked_sheets.h"
#include "tests/environment.h"
#include "tests/watchdog.h"
#include <atomic>
#include <mutex>
#include <random>

namespace panel = platform::panel;

namespace {
class RandomScans {
public:
    explicit RandomScans(int seed) : m_Random(seed), m_OperatorsRandom(seed), m_Story("seed " + std::to_string(seed)) {
        panel::WhileWaiting([this](int poll) { AnswerWait(poll); });
        m_ChangesSides = Below(2);
        if (!m_ChangesSides) Set({"ScanType", 4});
        for (int count = Below(Sheets); count >= 0; --count) PutSheetIn();
    }

    void Run() {
        for (int acts = 60; acts > 0; --acts) Act();
        Tell("the rest");
        while (m_SheetsIn < Sheets) PutSheetIn();
        // A stop is answered like an empty feeder.
        for (int empty = 0, tries = 0; empty < 2 && tries < 100; ++tries)
            empty = ReadPage() == PixError::NoPage && SheetsOut() == Sheets ? empty + 1 : 0;
    }

    // Each sheet has left the scanner read or jammed, and given each of its sides once, unless the host dropped it.
    std::string Fault() {
        const std::vector<platform::EjectedSheet> sheets = m_Host.scanner.Ejected();
        if (sheets.size() != Sheets) return "a sheet stays in the scanner";
        for (int sheet = 0; sheet < Sheets; ++sheet) {
            const bool isExcused = sheet < m_Dropped || sheets[sheet].end == platform::SheetEnd::Jammed;
            const int fronts = m_Pages[FrontOf(sheet)], backs = m_Pages[BackOf(sheet)];
            const bool isComplete = fronts == 1 && (backs == 1 || m_ChangesSides || BackOf(sheet) == White);
            const bool isTwice = fronts > 1 || (backs > 1 && BackOf(sheet) != White);
            if (isTwice || (!isComplete && !isExcused)) return "the pages of sheet " + std::to_string(sheet + 1);
            if (!isExcused && sheets[sheet].end != platform::SheetEnd::Scanned)
                return "sheet " + std::to_string(sheet + 1) + " left unread";
        }
        return "";
    }
    std::string Story() { return m_Story + " | " + m_Host.SheetsOut(); }

private:
    static constexpr int Sheets = 6, White = 0;
    static constexpr int FrontOf(int sheet) { return sheet + 1; }
    static constexpr int BackOf(int sheet) { return sheet % 2 ? White : Sheets + 1 + sheet; }

    int Below(size_t count) { return int(m_Random() % count); }
    void Tell(const std::string& event) { m_Story += "; " + event; }
    int SheetsOut() { return int(m_Host.scanner.Ejected().size()); }

    // ---- The operator ----
    void PutSheetIn() {
        const std::lock_guard inTheirOrder(m_Feeding); // two threads may do it
        if (m_SheetsIn == Sheets) return;
        const int sheet = m_SheetsIn++;
        m_Host.scanner.AddSheet(MarkedSheet(FrontOf(sheet), BackOf(sheet)));
    }
    // On the thread that waits, while the host's may go on
    void AnswerWait(int poll) {
        constexpr int ActAt = 2, LeaveAt = 20;
        const bool hasMore = m_SheetsIn < Sheets;
        if (poll == LeaveAt || (poll == ActAt && (!hasMore || m_OperatorsRandom() % 4 == 0)))
            return panel::Press(PanelStop);
        if (poll != ActAt) return;
        PutSheetIn();
        if (m_OperatorsRandom() % 2) panel::Press(PanelStart);
    }
    void PressKey() {
        static constexpr std::pair<const char*, platform::PanelKeys> Keys[] = {{"start", {.start = true}},
                                                                               {"stop", {.stop = true}},
                                                                               {"manual feed", {.manualFeed = true}},
                                                                               {"count only", {.countOnly = true}},
                                                                               {"new file", {.newFile = true}}};
        const auto& [name, keys] = Keys[Below(std::size(Keys))];
        Tell(name + std::string(" key"));
        m_Host.scanner.PressKeys(keys);
    }
    void Jam() {
        static constexpr const char* Commands[] = {"POS 1", "SCAN", "IMAGE"};
        const char* const command = Commands[Below(std::size(Commands))];
        Tell(std::string("jam at ") + command);
        m_Host.scanner.SetFault({command, platform::PaperJam});
    }

    // ---- The host ----
    struct Setting {
        const char* name;
        int value;
    };
    void Set(const Setting& setting) {
        Tell(setting.name + ("=" + std::to_string(setting.value)));
        if (std::string_view(setting.name) == "XResolution") return m_Host.SetResolution(setting.value);
        m_Host.SendNumber(Message::SetLong, IdOf(setting.name), setting.value);
    }
    void ChangeSetting() {
        static constexpr Setting Settings[] = {{"XResolution", 150},   {"XResolution", 100},   {"BarcodeEnable", 1},
                                               {"BarcodeEnable", 0},   {"ScanAhead", 1},       {"ScanAhead", 0},
                                               {"TagAutoSize", 1},     {"TagAutoSize", 0},     {"BitsPerSample", 8},
                                               {"BitsPerSample", 1},   {"PatchcodeEnable", 1}, {"PatchcodeEnable", 0},
                                               {"SamplesPerPixel", 3}, {"ManualFeedEx", 1},    {"ManualFeedEx", 2},
                                               {"ManualFeedEx", 3},    {"ManualFeedEx", 0}};
        static constexpr Setting OfSides[] = {
            {"ScanType", 4}, {"ScanType", 3}, {"TagBlankSkip", 1}, {"TagBlankSkip", 0}};
        Set(m_ChangesSides && Below(4) == 0 ? OfSides[Below(std::size(OfSides))]
                                            : Settings[Below(std::size(Settings))]);
    }
    void DropPages() {
        Tell("drop");
        m_Host.Send(Message::ScanAheadClear);
        m_Dropped = SheetsOut();
    }
    int ReadPage() {
        platform::Advance(3000); // a stop is remembered for a while
        const int result = m_Host.ScanPage();
        const int number = result == 0 ? NumberOn(m_Host.page) : 0;
        Tell(result == 0 ? "page " + std::to_string(number) : std::to_string(result));
        if (result == 0) ++m_Pages[number];
        return result;
    }

    void Act() {
        const int dice = Below(32);
        if (dice < 10) return ChangeSetting();
        if (dice < 12) return PressKey();
        if (dice < 14) return PutSheetIn();
        if (dice == 14) return DropPages();
        if (dice == 15) return Jam();
        if (dice < 22) return Tell("paper " + std::to_string(m_Host.AskForPaper()));
        ReadPage();
    }

    std::mt19937 m_Random, m_OperatorsRandom;
    std::string m_Story;
    bool m_ChangesSides = false;
    std::mutex m_Feeding;
    std::atomic<int> m_SheetsIn = 0;
    int m_Dropped = 0; // the sheets that were out when the host last dropped pages
    std::map<int, int> m_Pages;
    MarkedScans m_Host{"", [] { platform::InstallLibrary(korpanel::FileName); }};
};

TEST(RandomHost, LosesNoSheet) {
    const int first = NumberFromEnvironment("JOBS_SEED", 1), count = NumberFromEnvironment("JOBS_COUNT", 5);
    for (int seed = first; seed < first + count; ++seed) {
        const Watchdog watchdog("seed " + std::to_string(seed));
        RandomScans scans(seed);
        scans.Run();
        EXPECT_EQ(scans.Fault(), "") << scans.Story();
    }
}
} // namespace
