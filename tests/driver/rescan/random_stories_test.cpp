// A host that does as it likes, and an operator who does too: each sheet comes once, or the host has an error for it.
// For a long run: JOBS_SEED=1000 JOBS_COUNT=500 driver_rescan_tests --gtest_filter='RandomStories.*'
#include "tests/driver/rescan/scan_story.h"
#include "tests/environment.h"
#include "tests/watchdog.h"
#include <random>

namespace {
using Step = ScanStory::Step;
using Steps = std::vector<Step>;

struct Story {
    std::string model;
    Steps steps;
};

// A host that keeps a profile itself, by the names of its settings
std::map<std::string, std::string> g_Profile;
int WriteToProfile(const char* section, const char* key, const char* value, const char*) {
    g_Profile[std::string(section) + key] = value;
    return 0;
}
int ReadFromProfile(const char* section, const char* key, const char* whenMissing, char* value, int size, const char*) {
    const auto found = g_Profile.find(std::string(section) + key);
    return std::snprintf(value, size_t(size), "%s", found == g_Profile.end() ? whenMissing : found->second.c_str());
}

class Teller {
public:
    explicit Teller(int seed) : m_Random(seed) {}

    Story Tell() {
        const std::string model = OneOf({"TQ-7730X", "TQ-7730X", "TQ-5520", "TQ-3410"});
        return {model, TellSteps()};
    }

private:
    int Below(size_t count) { return int(m_Random() % count); }
    template <class Value> Value OneOf(std::initializer_list<Value> values) {
        return values.begin()[Below(values.size())];
    }

    Steps TellSteps() {
        Steps steps;
        if (Below(3) == 0) steps = {ChooseProfile(), KeepSettings()}; // which may come back
        steps.push_back(ChooseSides());
        if (Below(4) == 0) steps.push_back(Set(OneOf({"ManualFeedEx=1", "ManualFeedEx=2", "ManualFeedEx=3"})));
        if (Below(4) == 0) steps.push_back(Set("TagBatchPartition=2"));
        if (Below(3) == 0) steps.push_back(Set("PatchcodeEnable=1"));
        if (Below(3) == 0) BeginJobs(steps);
        for (int settings = Below(3); settings > 0; --settings) steps.push_back(Change());
        for (int acts = 4 + Below(12); acts > 0; --acts) steps.push_back(Act());
        return steps;
    }

    // Each with settings of its own
    void BeginJobs(Steps& steps) {
        steps.push_back(Set("PatchcodeEnable=1"));
        for (int jobs = 1 + Below(3); jobs > 0; --jobs) {
            steps.push_back(At({"separator", 1}, Below(4) ? ChooseProfile() : KeepSettings()));
            for (int sheets = 1 + Below(2); sheets > 0; --sheets) steps.push_back(PutSheetIn());
        }
        steps.push_back({"stack", &ScanStory::ReadStack});
    }

    Step Act() {
        switch (Below(12)) {
        case 0:
        case 1: return MaybeAtCommand(PutSheetIn());
        case 2: return MaybeAtCommand(PressKey());
        case 3: return BringTrouble();
        case 4: return AnswerWait();
        case 5: return MaybeWithinPage(Change());
        case 6: return MaybeWithinPage(ChooseSides());
        case 7: return MaybeWithinPage(KeepSettings());
        case 8: return MaybeWithinPage({"question", &ScanStory::AskWithin});
        case 9: return MaybeWithinPage(ChooseProfile());
        default:
            return OneOf<Step>({{"paper?", &ScanStory::AskForPaper},
                                {"paper? and end of stack", &ScanStory::AskAlone},
                                {"page", &ScanStory::ReadPage},
                                {"page", &ScanStory::ReadPage},
                                {"stack", &ScanStory::ReadStack},
                                {"page left early", &ScanStory::LeavePage},
                                {"pages dropped", &ScanStory::DropPages},
                                {"wait", &ScanStory::Wait}});
        }
    }

    // ---- At another moment than now ----
    static Step At(const ScanStory::Moment& moment, const Step& step) {
        return {step.name + " at " + moment.name + ' ' + std::to_string(moment.time),
                [=](ScanStory& story) { story.At(moment, step.take); }};
    }
    ScanStory::Moment OfScanner() { return {OneOf({"POS 1", "SCAN", "IMAGE", "RESCAN", "PANEL"}), 1 + Below(3)}; }
    Step MaybeAtCommand(const Step& step) { return Below(2) ? step : At(OfScanner(), step); }
    Step MaybeWithinPage(const Step& step) {
        if (Below(2)) return step;
        if (Below(2)) return At({"separator", 1 + Below(2)}, step);
        return At({OneOf({"YieldProc", "NewStack", "NewPage", "NewZone", "ForwardTags"}), 1 + Below(3)}, step);
    }

    // ---- The operator ----
    Step PutSheetIn() {
        const auto put = [](StorySheet::Patch patch) { return [=](ScanStory& story) { story.PutSheetIn(patch); }; };
        if (Below(3)) return {"sheet", put(StorySheet::None)};
        return OneOf<Step>({{"patch II", put(StorySheet::BeginsJob)}, {"patch T", put(StorySheet::OnlySeparates)}});
    }
    Step PressKey() {
        const auto press = [](platform::PanelKeys keys) {
            return [=](ScanStory& story) { story.host.scanner.PressKeys(keys); };
        };
        if (Below(3)) return {"stop", &ScanStory::PressStop};
        return OneOf<Step>({{"start", press({.start = true})},
                            {"manual feed key", press({.manualFeed = true})},
                            {"count only key", press({.countOnly = true})},
                            {"new file key", press({.newFile = true})}});
    }
    Step BringTrouble() {
        const ScanStory::Moment moment = OfScanner();
        const auto strike = [&](const platform::Sense& sense) {
            return [=](ScanStory& story) { story.Strike({moment.name, sense}); };
        };
        return At(moment, OneOf<Step>({{"jam", strike(platform::PaperJam)},
                                       {"open cover", strike(platform::CoverOpen)},
                                       {"double feed", strike(platform::DoubleFeed)},
                                       {"off and on", strike(platform::UnitAttention)}}));
    }
    Step AnswerWait() {
        const auto [name, keys] =
            OneOf<std::pair<const char*, int>>({{"", 0},
                                                {", start", PanelStart},
                                                {", start of a job", PanelStart | PanelSeparation},
                                                {", stop", PanelStop}});
        const int sheets = Below(3);
        const auto answer = [=, pressed = keys](ScanStory& story) {
            for (int i = 0; i < sheets; ++i) story.PutSheetIn();
            story.PressAtPanel(pressed);
        };
        return {"at a wait " + std::to_string(sheets) + " sheets" + name,
                [=](ScanStory& story) { story.AtNextWait(answer); }};
    }

    // ---- The host ----
    static Step Set(const std::string& settings) {
        return {settings, [=](ScanStory& story) { story.Set(settings); }};
    }
    Step ChooseSides() {
        return Set(OneOf({"ScanType=3, TagBlankSkip=0", "ScanType=4, TagBlankSkip=0", "ScanType=3, TagBlankSkip=1",
                          "ReverseScanType=1", "WindowCountFront=2", "WindowCountFront=2, WindowCountBack=2"}));
    }
    // A job with settings of its own
    Step ChooseProfile() {
        std::string settings = "ReverseScanType=0";
        for (const std::initializer_list<const char*> choices :
             {std::initializer_list<const char*>{"ScanType=3, TagBlankSkip=0", "ScanType=4, TagBlankSkip=0",
                                                 "ScanType=3, TagBlankSkip=1"},
              {"SamplesPerPixel=1, BitsPerSample=1", "SamplesPerPixel=1, BitsPerSample=8", "SamplesPerPixel=3",
               "SamplesPerPixel=1, BitsPerSample=1, FilterTextEnhanced=1"},
              {"XResolution=100", "XResolution=150"},
              {"TagAutoSize=0", "TagAutoSize=1", "TagAutoSize=0, XResolution=100, ImageLength=400"},
              {"PatchcodeEnable=0", "PatchcodeEnable=1", "PatchcodeEnable=1", "PatchcodeEnable=1, DetectJobSep=1"},
              {"ScanAhead=0", "ScanAhead=1, ScanAheadMaxPages=0"},
              {"ManualFeedEx=0", "ManualFeedEx=0", "ManualFeedEx=1", "ManualFeedEx=3"}})
            if (Below(2)) settings += std::string(", ") + OneOf(choices);
        const bool fromDefaults = Below(4) == 0;
        return {"A6, " + settings + (fromDefaults ? " from the defaults" : ""), [=](ScanStory& story) {
                    story.Change([&] {
                        if (fromDefaults) story.host.Send(Message::SetDefault);
                        story.host.Choose("PageSize=A6 - 105 x 148 mm");
                        story.host.SetNumbers(settings);
                    });
                }};
    }
    Step Change() {
        return Set(OneOf({"XResolution=150",
                          "XResolution=100",
                          "BarcodeEnable=1",
                          "Deskew=1",
                          "Window=-1",
                          "Window=0",
                          "ScanAhead=0",
                          "ScanAhead=1, ScanAheadMaxPages=0",
                          "ScanAhead=1, ScanAheadMaxPages=1",
                          "ScanAhead=1, ScanAheadMaxPages=2",
                          "ScanAhead=1, ScanAheadMaxPages=3",
                          "TagAutoSize=0",
                          "TagAutoSize=1",
                          "TagAutoSize=1, TagAutoSizeMedthod=1",
                          "BitsPerSample=1",
                          "BitsPerSample=8",
                          "BitsPerSample=8, Compression=6",
                          "SamplesPerPixel=3",
                          "PatchcodeEnable=0",
                          "PatchcodeEnable=1",
                          "DetectJobSep=0",
                          "DetectJobSep=1",
                          "DetectJobSep=2",
                          "TagBatchPartition=0",
                          "TagBatchPartition=2",
                          "ManualFeedEx=0",
                          "ManualFeedEx=2"}));
    }
    Step KeepSettings() {
        const auto send = [](Message message, intptr_t parameter = 0, const char* file = nullptr) {
            return [=](ScanStory& story) { story.Change([&] { story.host.Send(message, parameter, file); }); };
        };
        const auto own = intptr_t("Own"), write = intptr_t(&WriteToProfile), read = intptr_t(&ReadFromProfile);
        return OneOf<Step>({{"settings pushed", send(Message::SaveValue)},
                            {"settings popped", send(Message::RestoreValue)},
                            {"settings saved", send(Message::SaveFile, own, "own.ini")},
                            {"settings restored", send(Message::RestoreFile, own, "own.ini")},
                            {"settings given to the host", send(Message::SaveFileEx, write, "own.ini")},
                            {"settings taken from the host", send(Message::RestoreFileEx, read, "own.ini")}});
    }

    std::mt19937 m_Random;
};

std::string Describe(const Steps& steps) {
    std::string text;
    for (const Step& step : steps) text += (text.empty() ? "" : "; ") + step.name;
    return text;
}

std::string FaultIn(const Story& story) {
    const Watchdog watchdog(Describe(story.steps));
    g_Profile.clear();
    return ScanStory::FaultOf(story.model, story.steps);
}

// Leaves out steps for as long as there is a fault.
void Shorten(Story& story, std::string& fault) {
    Steps& steps = story.steps;
    for (size_t size = steps.size() / 2; size > 0; size /= 2)
        for (size_t at = 0; at < steps.size();) {
            Steps less = steps;
            const auto first = less.begin() + long(at);
            less.erase(first, first + long(std::min(size, steps.size() - at)));
            const std::string left = FaultIn({story.model, less});
            if (left.empty()) {
                at += size;
            } else {
                steps = std::move(less);
                fault = left;
            }
        }
}

TEST(RandomStories, LoseNoSheet) {
    const int first = NumberFromEnvironment("JOBS_SEED", 1), count = NumberFromEnvironment("JOBS_COUNT", 25);
    for (int seed = first; seed < first + count; ++seed) {
        Story story = Teller(seed).Tell();
        std::string fault = FaultIn(story);
        if (fault.empty()) continue;
        Shorten(story, fault);
        ADD_FAILURE() << "seed " << seed << ", " << story.model << ": " << fault << " | " << Describe(story.steps);
    }
}

// He stops a wait for which he has just put paper in, and stops again when it is taken in all the same: the host has
// asked anew while it was being asked.
TEST(StopDuringAQuestion, LeavesTheOtherSheetToTheNextStack) {
    const auto answerWait = [](ScanStory& story) {
        for (int sheet = 0; sheet < 2; ++sheet) story.PutSheetIn();
        story.PressAtPanel(PanelStop);
    };
    const Steps steps = {{"by hand", [](ScanStory& story) { story.Set("ManualFeedEx=1, PatchcodeEnable=1"); }},
                         {"stop",
                          [](ScanStory& story) {
                              story.At({"RESCAN", 2}, &ScanStory::PressStop);
                          }},
                         {"wait", [=](ScanStory& story) { story.AtNextWait(answerWait); }},
                         {"question", [](ScanStory& story) { story.At({"YieldProc"}, &ScanStory::AskWithin); }},
                         {"paper?", &ScanStory::AskForPaper}};
    EXPECT_EQ(FaultIn({"TQ-7730X", steps}), "");
}
} // namespace
