// Faults lie where features meet: jobs with any mix of them, each page compared with its sheet.
// For a long run: JOBS_SEED=1000 JOBS_COUNT=500 driver_jobs_tests --gtest_filter='RandomJobs.*'
#include "tests/driver/jobs/job.h"
#include <gtest/gtest.h>
#include <random>

namespace {
class Dice {
public:
    explicit Dice(int seed) : m_Random(seed) {}
    int Below(size_t count) { return int(m_Random() % count); }
    bool OneIn(int count) { return Below(count) == 0; }
    template <class Value> Value OneOf(std::initializer_list<Value> values) {
        return values.begin()[Below(values.size())];
    }

private:
    std::mt19937 m_Random;
};

Job RandomJob(Dice& dice) {
    using enum Kind;
    Job job;
    job.kind = dice.OneOf({Plain, Plain, Plain, Grey, Colour, GreyJpeg, ColourJpeg});
    if (job.kind != Colour && job.kind != ColourJpeg) job.model = dice.OneOf({"TQ-3410", "TQ-5520", "TQ-7730X"});
    job.usb = dice.OneIn(2);
    job.buffersInFiles = dice.OneIn(8);
    job.dpi = dice.OneOf({100, 100, 100, 150, 200});
    job.ahead = dice.OneIn(2);
    job.sides = dice.OneOf({JobSides::Front, JobSides::Both, JobSides::Printed});
    job.size = dice.OneOf({Size::Fixed, Size::ByScanner, Size::ByImage});
    job.deskew = dice.OneIn(3);
    job.removesBorder = dice.OneIn(6);
    job.direction = dice.OneIn(4);
    job.barcodes = dice.OneIn(4);
    job.addon = dice.OneIn(4);
    if (dice.OneIn(3)) job.patches = dice.OneOf({Patches::Scan, Patches::Eject});
    if (dice.OneIn(5)) job.turn = dice.OneOf({90, 180, 270});
    if (job.kind < Colour && dice.OneIn(5))
        job.second = job.sides == JobSides::Both && dice.OneIn(2) ? SecondForm::Back : SecondForm::Window;
    // Set straight on a larger page and turned, a separator has its bars too far from the edge where they are sought.
    if (job.patches != Patches::Off && job.deskew && job.size == Size::Fixed) job.turn = 0;
    job.backFirst = job.second == SecondForm::None && !job.addon && dice.OneIn(8);

    const auto maybe = [&](bool isOffered, const char* setting) {
        const bool isOn = isOffered && dice.OneIn(5);
        if (isOn) job.cleaning += std::string(", ") + setting + "=1";
        return isOn;
    };
    const bool isPlain = job.kind == Plain, enhancesText = maybe(isPlain, "FilterTextEnhanced");
    maybe(isPlain && !enhancesText, "FilterAsc");
    maybe(isPlain, "TagGomiErase");
    maybe(isPlain, "TagNotchErase");
    maybe(enhancesText || job.kind == Grey || job.kind == Colour, "MedianFilter");
    maybe(!isPlain, "FilterEnhancedColor");
    return job;
}

std::string RandomStack(Dice& dice) {
    std::string names;
    for (int sheets = 1 + dice.Below(3); sheets > 0; --sheets)
        names += JobSheet::All()[dice.Below(JobSheet::All().size())].name + std::string(sheets > 1 ? " " : "");
    return names;
}

// One stack after the other, with the same driver
void ExpectRightPages(const Job& job, const std::vector<std::string>& stacks, const std::string& name = "") {
    const std::string what = name + job.Describe() + "; " + testing::PrintToString(stacks);
    const Watchdog watchdog(what);
    std::string fault;
    try {
        JobHost host(job);
        for (const std::string& stack : stacks)
            if (fault.empty()) fault = host.FaultOfScan(StackOf(stack));
    } catch (const std::exception& error) {
        fault = error.what();
    }
    EXPECT_TRUE(fault.empty()) << fault << " | " << what;
}

TEST(RandomJobs, GiveThePagesOfTheirSheets) {
    const int first = NumberFromEnvironment("JOBS_SEED", 1), count = NumberFromEnvironment("JOBS_COUNT", 20);
    for (int seed = first; seed < first + count; ++seed) {
        Dice dice(seed);
        const Job job = RandomJob(dice);
        std::vector stacks = {RandomStack(dice)};
        if (dice.OneIn(4)) stacks.push_back(RandomStack(dice));
        ExpectRightPages(job, stacks, "job " + std::to_string(seed) + ", ");
    }
}

TEST(SidewaysBacks, AreTurnedAlikeWhicheverThreadScansThem) {
    ExpectRightPages({.sides = JobSides::Printed, .turn = 90}, {"back"});
    ExpectRightPages({.dpi = 150, .sides = JobSides::Printed, .turn = 270, .ahead = true, .deskew = true},
                     {"front letter"});
}

TEST(AllFeatures, InEachKindOfImage) {
    using enum Kind;
    for (const Kind kind : {Plain, Grey, Colour, ColourJpeg})
        ExpectRightPages(Job::WithAllOn(kind), {"crooked patchII smallWhite crookedBack patchVI small"});
}
} // namespace
