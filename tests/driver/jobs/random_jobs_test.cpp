// Faults lie where features meet: jobs with any mix of them, each page compared with its sheet.
// For a long run: JOBS_SEED=1000 JOBS_COUNT=500 driver_jobs_tests --gtest_filter='RandomJobs.*'
#include "platform/scanner_testing.h"
#include "tests/driver/jobs/expected_pages.h"
#include "tests/driver/jobs/random_job.h"
#include "tests/driver/jobs/restless_host.h"
#include "tests/environment.h"
#include "tests/watchdog.h"
#include <gtest/gtest.h>
#include <queue>

namespace {
std::string RandomStack(Dice& dice) {
    std::string names;
    for (int sheets = 1 + dice.Below(3); sheets > 0; --sheets)
        names += RandomSheet(dice).name + std::string(sheets > 1 ? " " : "");
    return names;
}

struct Work {
    Job job;
    std::vector<std::string> stacks;
    std::string givenUp; // a stack before these, of which the host reads only some pages
    int pagesRead = 0;

    std::string Describe() const {
        return job.Settings() + "; " +
               (givenUp.empty() ? "" : std::to_string(pagesRead) + " pages of " + givenUp + ", ") +
               testing::PrintToString(stacks);
    }
};

// One job after the other, with the same driver. `scan` answers what is wrong with a stack.
using Scan = std::function<std::string(JobHost& host, const Stack& stack)>;
void RunJobs(const std::vector<Work>& works, const std::string& name, const Scan& scan,
             host::ModuleEntry entry = nullptr) {
    std::string what = name + works[0].job.place.Describe(), fault;
    try {
        std::optional<JobHost> host;
        for (const Work& work : works) {
            what += (host ? "; then " : ": ") + work.Describe();
            const Watchdog watchdog(what);
            host ? host->ChangeTo(work.job) : void(host.emplace(work.job, entry));
            if (!work.givenUp.empty()) host->GiveUp(StackOf(work.givenUp), work.pagesRead);
            for (const std::string& stack : work.stacks)
                if (fault.empty()) fault = scan(*host, StackOf(stack));
            if (!fault.empty()) break;
        }
    } catch (const std::exception& error) {
        fault = error.what();
    }
    EXPECT_TRUE(fault.empty()) << fault << " | " << what;
}

void ExpectRightPages(const std::vector<Work>& works, const std::string& name = "") {
    RunJobs(works, name, &JobHost::FaultOfScan);
}

std::vector<Work> RandomWorks(int seed) {
    Dice dice(seed);
    const Workplace place = RandomWorkplace(dice);
    std::vector<Work> works = {{RandomJob(dice, place), {RandomStack(dice)}}};
    if (dice.OneIn(4)) works[0].stacks.push_back(RandomStack(dice));
    if (dice.OneIn(4)) works.push_back({RandomJob(dice, place), {RandomStack(dice)}});
    if (place.twain && works.size() > 1) works[1].job.addon = false; // it could not set the counter any more
    if (!works[0].job.addon && dice.OneIn(4)) { // its counter would depend on how far the scanner was ahead
        works[0].givenUp = RandomStack(dice);
        works[0].pagesRead = dice.Below(3);
    }
    return works;
}

template <class Run> void ForEachSeed(int usualCount, Run run) {
    const int first = NumberFromEnvironment("JOBS_SEED", 1), count = NumberFromEnvironment("JOBS_COUNT", usualCount);
    for (int seed = first; seed < first + count; ++seed) run(seed, "job " + std::to_string(seed) + ", ");
}

TEST(RandomJobs, GiveThePagesOfTheirSheets) {
    ForEachSeed(20, [](int seed, const std::string& name) { ExpectRightPages(RandomWorks(seed), name); });
}

struct Scanned {
    std::vector<host::Page> pages;
    size_t sheetsOut = 0;

    std::string DifferenceTo(const Scanned& other) const {
        if (sheetsOut != other.sheetsOut) return std::to_string(other.sheetsOut) + " sheets out";
        const auto [own, others] = std::ranges::mismatch(pages, other.pages);
        const auto describe = [](auto page, const auto& all) {
            return page == all.end() ? "no page" : page->Describe();
        };
        if (own == pages.end() && others == other.pages.end()) return "";
        return "page " + std::to_string(own - pages.begin() + 1) + ": " + describe(others, other.pages) +
               " instead of " + describe(own, pages);
    }
};

TEST(RandomJobs, GiveTheSamePagesToARestlessHost) {
    ForEachSeed(5, [](int seed, const std::string& name) {
        std::queue<Scanned> calm;
        const auto scan = [](JobHost& host, const Stack& stack) {
            const size_t before = host.scanner.Ejected().size();
            std::vector<host::Page> pages = host.Scan(stack);
            return Scanned{std::move(pages), host.scanner.Ejected().size() - before};
        };
        std::vector<Work> works = RandomWorks(seed);
        for (Work& work : works) work.job.area.reset(); // each set of a resolution begins with the whole page
        RunJobs(works, name, [&](JobHost& host, const Stack& stack) {
            calm.push(scan(host, stack));
            return "";
        });
        restless::Begin(seed);
        const auto compare = [&](JobHost& host, const Stack& stack) {
            const std::string difference = calm.front().DifferenceTo(scan(host, stack));
            calm.pop();
            return difference;
        };
        RunJobs(works, name, compare, restless::Entry);
    });
}

TEST(SidewaysBacks, AreTurnedAlikeWhicheverThreadScansThem) {
    ExpectRightPages({{{.sides = JobSides::Printed, .turn = 90}, {"back"}}});
    ExpectRightPages({{{.form = {.dpi = 150}, .sides = JobSides::Printed, .turn = 270, .ahead = true, .deskew = true},
                       {"front letter"}}});
}

TEST(NegativeMargin, DoesNotMoveASheetThatTheScannerMeasuresAndKeeps) {
    ExpectRightPages(
        {{{.form = {Kind::Grey}, .size = Size::ByScanner, .barcodes = Barcodes::Both, .margin = -5}, {"small"}}});
}

TEST(PageLimit, EndsAScanOfTwoWindowsWithTheScannersBatch) {
    for (const JobSides sides : {JobSides::Front, JobSides::Both}) {
        const Job job{.sides = sides, .second = SecondForm::FrontWindow, .pageLimit = 3, .ahead = true};
        ExpectRightPages({{job, {"card card card"}}});
    }
}

TEST(StackThatIsGivenUp, LeavesNothingToTheNext) {
    for (const bool ahead : {false, true}) {
        const Job measures{.form = {Kind::Grey}, .sides = JobSides::Printed, .size = Size::ByScanner, .ahead = ahead};
        ExpectRightPages({{measures, {"card"}, "small"}});
        const Job separates{.sides = JobSides::Printed, .patches = Patches::Scan, .ahead = ahead};
        ExpectRightPages({{separates, {"patchII patchVI"}, "patchII card", 1}});
        ExpectRightPages({{separates, {"small"}, "patchVI"}});
    }
}

TEST(AllFeatures, InEachKindOfImage) {
    using enum Kind;
    for (const Kind kind : {Plain, Grey, Colour, ColourJpeg})
        ExpectRightPages({{Job::WithAllOn(kind), {"crooked patchII smallWhite crookedBack patchVI small"}}});
}

// All the above rests on this.
TEST(ExpectedPages, DifferFromSpoiltOnes) {
    using Pages = std::vector<host::Page>;
    const Job job{.form = {Kind::Colour}, .sides = JobSides::Both, .barcodes = Barcodes::Both};
    const Stack stack = StackOf("letter front");
    JobHost host(job);
    host.Feed(stack);
    const Pages pages = host.ReadAll();
    ASSERT_EQ(FaultOfPages(job, stack, pages, 0), "");

    static constexpr int Millimetre = 4; // pixels
    static constexpr auto line = [](host::Page& page, int millimetres) {
        return page.data.begin() + page.LineBytes() * millimetres * Millimetre;
    };
    // clang-format off
    const std::pair<const char*, void (*)(Pages&)> spoilers[] = {
        {"a page lost",         [](Pages& p) { p.pop_back(); }},
        {"a page twice",        [](Pages& p) { p.push_back(p.back()); }},
        {"another side's data", [](Pages& p) { p[3].data = p[1].data; }},
        {"a byte missing",      [](Pages& p) { p[0].data.pop_back(); }},
        {"3 mm too high",       [](Pages& p) { std::ranges::rotate(p[1].data, line(p[1], 3)); }},
        {"3 mm to the left",    [](Pages& p) { std::ranges::rotate(p[1].data, p[1].data.begin() + 3 * Millimetre * 3); }},
        {"upside down",         [](Pages& p) { std::ranges::reverse(p[1].data); }},
        {"red for blue",        [](Pages& p) { for (size_t i = 0; i < p[1].data.size(); i += 3) std::swap(p[1].data[i], p[1].data[i + 2]); }},
        {"a black band",        [](Pages& p) { std::fill(line(p[3], 70), line(p[3], 73), 0); }},
        {"its text lost",       [](Pages& p) { std::fill(line(p[0], 20), p[0].data.end(), 255); }},
        {"another barcode",     [](Pages& p) { p[0].barcodes = p[2].barcodes; }},
        {"a barcode elsewhere", [](Pages& p) { p[0].barcodes[0].y += 4 * Millimetre; }},
        {"the end of a job",    [](Pages& p) { p[1].separates = true; }},
    };
    // clang-format on
    for (const auto& [name, spoil] : spoilers) {
        Pages spoilt = pages;
        spoil(spoilt);
        EXPECT_NE(FaultOfPages(job, stack, spoilt, 0), "") << name;
    }
}
} // namespace
