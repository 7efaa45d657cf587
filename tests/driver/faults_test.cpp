// Whatever goes wrong in a scan, or ends it early: the host learns why, nothing hangs, and the next scan is complete.
#include "tests/driver/scanning_host.h"
#include "tests/hostile_host.h"
#include "tests/watchdog.h"
#include <gmock/gmock.h>
#include <unistd.h>

namespace {

struct ScanResult {
    std::string pages; // the grey of each
    int error = 0;
    bool operator==(const ScanResult&) const = default;
};
void PrintTo(const ScanResult& result, std::ostream* out) { *out << result.pages << "error " << result.error; }

const ScanResult Complete{"50 70 100 120 "};

struct Job {
    const char *name, *settings;
    bool hasWhiteSheet = false; // between the others
};
void PrintTo(const Job& job, std::ostream* out) { *out << job.name; }
constexpr Job Jobs[] = {{"", "ScanType=4"}, {"ReSampled", "ScanType=4, FilterEnhancedColor=1"}};
constexpr Job Judged{"MeasuredAndJudged", "ScanType=3, TagAutoSize=1, TagBlankSkip=1", true}; // many more commands

// "JamReSampledAhead"
const auto NameOfCase = [](const auto& test) {
    const auto& [event, job, ahead] = test.param;
    return event.name + std::string(job.name) + (ahead ? "Ahead" : "");
};

// Scans both sides of two small sheets.
class SmallScans : public ScanningHost {
public:
    explicit SmallScans(bool ahead, const Job& job = Jobs[0]) : m_Job(job) {
        SetResolution(100);
        SetNumbers("BitsPerSample=8, ImageWidth=104, ImageLength=64");
        SetNumbers(job.settings);
        Set("ScanAhead", ahead);
        platform::FreezeClock();
    }

    void PutSheets() {
        platform::Advance(3000); // an empty feeder and a stop are remembered for a while
        scanner.EmptyFeeder();
        PutSheet(50, 70);
        if (m_Job.hasWhiteSheet) PutSheet(255, 255);
        PutSheet(100, 120);
    }
    int CountUnscanned() { return int(std::ranges::count(SheetsOut(), '?')); }
    ScanResult Scan() {
        PutSheets();
        ScanResult result;
        while (result.error == 0) {
            const int answer = AskForPaper();
            if (answer == 1) break;
            result.error = answer < 0 ? answer : ScanPage();
            if (result.error == 0) result.pages += NamePage();
        }
        return result;
    }
    // In small steps, until something has happened
    void ScanUntil(const std::atomic<bool>& happened) {
        PutSheets();
        ModuleRecord level{};
        char block[1000];
        while (AskForPaper() == ScanningHost::Paper) {
            for (const Message message : {Message::NewStack, Message::NewPage, Message::NewZone, Message::ForwardTags})
                if (happened || Send(message, 0, &level) < 0) return;
            while (!happened && Send(Message::Data, sizeof block, block) >= 0) {
            }
            if (happened) return;
            ClosePage();
        }
    }

private:
    void PutSheet(std::uint8_t front, std::uint8_t back) {
        const auto side = [](std::uint8_t grey) {
            return std::make_shared<platform::Bitmap>(1, 1, 1, std::vector{grey});
        };
        platform::Sheet sheet{.width = 12 * platform::UnitsPerInch, .length = platform::UnitsPerInch * 2 / 3};
        sheet.pictures = {side(front), side(back)};
        scanner.AddSheet(std::move(sheet));
    }
    std::string NamePage() {
        if (page.data.size() != page.LineBytes() * page.Tag("ImageLength") || page.data.empty()) return "incomplete ";
        if (std::ranges::count(page.data, page.data[0]) != int(page.data.size())) return "mixed ";
        return std::to_string(page.Tag("PhotoMetric") == 0 ? 255 - page.data[0] : page.data[0]) + " ";
    }

    const Job m_Job;
};

// Does something before one command of a scan after the other, until the scan has no more.
template <class Try> void AtEachCommand(const std::string& what, Try tryCommand) {
    for (int number = 1;; ++number) {
        const std::string name = what + " at command " + std::to_string(number);
        const Watchdog watchdog(name);
        SCOPED_TRACE(name);
        std::string command;
        std::atomic<int> count = 0;
        tryCommand(
            [&, number](const std::string& next) {
                const bool isIt = ++count == number;
                if (isIt) command = next;
                return isIt;
            },
            command);
        if (command.empty() || testing::Test::HasFailure()) break;
    }
}

// ---- Each command fails once ----

struct Failure {
    const char* name;
    platform::Sense sense;
    int code;
};
void PrintTo(const Failure& failure, std::ostream* out) { *out << failure.name; }
constexpr Failure Failures[] = {
    {"Jam", platform::PaperJam, PixError::Jam},
    {"CoverOpen", platform::CoverOpen, PixError::CoverOpen},
    {"DoubleFeed", platform::DoubleFeed, PixError::DoubleFeed},
    {"NoPaper", platform::NoPaper, PixError::NoPage},
    {"NotReady", platform::NotReady, PixError::NotReady},
    {"Hardware", {0x4, 0x80, 0x01}, PixError::Hardware},
    {"IllegalRequest", platform::BadCommandField, PixError::ScannerParameter},
    {"TimeOut", {0xB, 0x80, 0x00}, PixError::TimedOut},
};

// The driver can do without these. But a sheet that is lost with them is told.
bool MayFail(const std::string& command) {
    constexpr const char* Courtesies[] = {"TUR", "POS 0", "GETMODE 34", "PANEL"};
    return command.empty() || std::ranges::find(Courtesies, command) != std::end(Courtesies);
}

class Faults : public testing::TestWithParam<std::tuple<Failure, Job, bool>> {};

TEST_P(Faults, ReachTheHostAndDoNotLast) {
    const auto& [failure, job, ahead] = GetParam();
    SmallScans host(ahead, job);
    ASSERT_EQ(host.Scan(), Complete);
    AtEachCommand(failure.name, [&, &fault = failure](auto isIt, const std::string& command) {
        host.scanner.BeforeCommand([&, isIt](const std::string& name) {
            if (isIt(name)) host.scanner.SetFault({name, fault.sense});
        });
        const int unscanned = host.CountUnscanned();
        const ScanResult result = host.Scan();
        host.scanner.BeforeCommand({});
        EXPECT_LE(host.CountUnscanned() - unscanned, result == Complete ? 0 : 1) << "only the sheet that failed";
        if (result == Complete) { // also when the feeder was empty already
            EXPECT_TRUE(MayFail(command) || fault.code == PixError::NoPage || command == "POS 1") << command;
            return;
        }
        EXPECT_TRUE(Complete.pages.starts_with(result.pages)) << command << ": " << result.pages;
        const bool isToldAsAnswer = fault.code == PixError::NoPage && result.error == 0; // to the question for paper
        EXPECT_TRUE(isToldAsAnswer || result.error == fault.code) << command << ": " << result.error;
        EXPECT_EQ(host.Scan(), Complete) << "after " << command;
    });
}

INSTANTIATE_TEST_SUITE_P(Scan, Faults,
                         testing::Combine(testing::ValuesIn(Failures), testing::ValuesIn(Jobs), testing::Bool()),
                         NameOfCase);

INSTANTIATE_TEST_SUITE_P(BlankSkip, Faults,
                         testing::Combine(testing::Values(Failures[0], Failures[4]), // takes the sheet; leaves it
                                          testing::Values(Judged), testing::Bool()),
                         NameOfCase);

TEST(HungCommands, AreGivenUp) {
    SmallScans host(false);
    EXPECT_EQ(host.Scan(), Complete);
    std::set<std::string> names;
    for (const platform::CommandRecord& command : host.scanner.Commands()) names.insert(command.name);
    for (const std::string& name : names) {
        const Watchdog watchdog(name);
        for (const bool answersAbort : {true, false}) {
            platform::HangCommand(name, !answersAbort);
            const ScanResult result = host.Scan();
            EXPECT_TRUE(result.error == PixError::TimedOut || (result == Complete && MayFail(name))) << name;
            EXPECT_EQ(host.Scan(), Complete) << name;
            platform::FinishHungCommands();
        }
    }
}

TEST(FaultsAtStartAndEnd, LeaveAScannerThatCanBeOpened) {
    for (const Failure& failure : Failures) {
        AtEachCommand(failure.name, [&](auto isIt, const std::string& command) {
            platform::Reset();
            platform::FreezeClock();
            platform::TheScanner().BeforeCommand([&, isIt](const std::string& name) {
                if (isIt(name)) platform::TheScanner().SetFault({name, failure.sense});
            });
            LinkedDriver driver;
            const int answer = driver.Send(Message::StartDriver);
            EXPECT_THAT(answer, testing::AnyOf(0, PixError::NoScanner, failure.code)) << command;
            EXPECT_EQ(driver.End(), 0) << command;
        });
        EXPECT_EQ(SmallScans(false).Scan(), Complete);
    }
}

// A filter thread that cannot start ends its own scan, and no other. The next page comes without a question for paper.
TEST(MissingImageLibrary, EndsOneScan) {
    SmallScans host(false);
    for (int scan = 0; scan < 10; ++scan) {
        host.PutSheets();
        host.Send(Message::ScanAheadClear); // no thread uses the library any more
        platform::RemoveLibrary("korip.dll");
        EXPECT_EQ(host.ScanPage(), PixError::NoLibrary);
        platform::InstallLibrary("korip.dll");
        EXPECT_EQ(host.ScanPage(), 0);
    }
}

// Where the driver waits for paper, it looks into the feeder before each load.
TEST(WaitingForPaper, TakesTheLastSheetToo) {
    SmallScans host(false);
    host.Set("ManualFeedEx", 3);
    EXPECT_EQ(host.Scan(), Complete);
}

// ---- The host or the operator ends the scan at each command ----

std::atomic<bool> g_Happened;
int CancelWhenHappened() { return g_Happened ? PixError::Cancelled : 0; }

struct Interruption {
    const char* name;
    std::vector<Message> messages; // none: the scan comes to its end by itself
    bool cancelsWait = false;
};
void PrintTo(const Interruption& interruption, std::ostream* out) { *out << interruption.name; }

class Interruptions : public testing::TestWithParam<std::tuple<Interruption, Job, bool>> {};

TEST_P(Interruptions, LeaveADriverThatScans) {
    const auto& [interruption, job, ahead] = GetParam();
    const bool cancelsWait = interruption.cancelsWait;
    const auto start = [&, job = job, ahead = ahead] {
        auto host = std::make_unique<SmallScans>(ahead, job);
        if (cancelsWait) host->Set("YieldProc", reinterpret_cast<intptr_t>(CancelWhenHappened));
        return host;
    };
    auto host = start();
    AtEachCommand(interruption.name, [&, &messages = interruption.messages](auto isIt, const std::string&) {
        host->scanner.BeforeCommand([&, isIt](const std::string& name) {
            if (!isIt(name)) return;
            if (messages.empty()) host->scanner.PressKeys({.stop = true});
            g_Happened = !messages.empty();
            usleep(300); // the host's thread may come first
        });
        host->ScanUntil(g_Happened);
        for (const Message message : messages) {
            if (message == Message::EndDriver) {
                host->End();
                continue;
            }
            const int answer = host->Send(message);
            EXPECT_TRUE(answer == 0 || (cancelsWait && answer == PixError::Cancelled))
                << std::hex << int(message) << ": " << answer;
        }
        host->scanner.BeforeCommand({});
        g_Happened = false;
        if (messages.empty()) host->Scan(); // a key that was pressed too late stops the next scan
        if (messages == std::vector{Message::EndDriver}) {
            host.reset();
            host = start();
        }
        ScanResult next = host->Scan();
        // The scan ahead may have left its last sides, and the answer that the feeder is empty.
        if (next != Complete && next.error == 0 && Complete.pages.ends_with(next.pages)) next = host->Scan();
        // A sheet that was loaded already comes before the others.
        EXPECT_TRUE(next.pages.ends_with(Complete.pages) && next.error == 0) << testing::PrintToString(next);
        EXPECT_TRUE(!messages.empty() || host->CountUnscanned() == 0) << "a stop loses no sheet";
    });
}

INSTANTIATE_TEST_SUITE_P(
    Scan, Interruptions,
    testing::Combine(
        testing::Values(Interruption{"Cancel", {Message::EndZone, Message::EndPage, Message::EndStack}, true},
                        Interruption{"StopKey", {}},
                        Interruption{"EndOfZone", {Message::EndZone, Message::EndPage, Message::EndStack}},
                        Interruption{"Clear",
                                     {Message::ScanAheadClear, Message::EndZone, Message::EndPage, Message::EndStack}},
                        Interruption{"EndOfDriver", {Message::EndDriver}}),
        testing::ValuesIn(Jobs), testing::Bool()),
    NameOfCase);

INSTANTIATE_TEST_SUITE_P(BlankSkip, Interruptions,
                         testing::Combine(testing::Values(Interruption{"StopKey", {}}), testing::Values(Judged),
                                          testing::Values(true)),
                         NameOfCase);

// ---- A host that sends anything, with a scanner that fails now and then ----

TEST(HostileMessages, TheDriverAnswersAll) {
    platform::Reset();
    platform::FreezeClock();
    platform::Scanner& scanner = platform::TheScanner();
    std::atomic<int> commands = 0;
    scanner.BeforeCommand([&](const std::string& name) {
        const int number = ++commands;
        if (name == "POS 1" && number % 4 != 0) scanner.AddSheet({.length = platform::UnitsPerInch});
        if (number % 50 == 0) scanner.SetFault({name, number % 100 == 0 ? platform::PaperJam : platform::NotReady});
    });
    std::optional<Watchdog> watchdog("hostile messages");
    HostileHost host(20'012, {IdOf("YieldProc"), IdOf("TwainYieldProc"), IdOf("PreviewCallback")},
                     [](SDKDriverBaseC&) {});
    for (int round = 0; round < 30; ++round) { // watched one by one: a slow machine is no hang
        watchdog.emplace("hostile messages, round " + std::to_string(round));
        EXPECT_THAT(host.Send(100), testing::IsEmpty());
    }
    EXPECT_THAT(scanner.CommandNames(), testing::HasSubstr("SCAN, IMAGE"));
}

} // namespace
