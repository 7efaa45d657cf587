// Settings files: all settings of a driver there and back
#include "KorClassLib/scoped_value.h"
#include "sdklib/tags/tag_text.h"
#include "tests/driver/settings_fixture.h"
#include "tests/file_content.h"
#include <map>
#include <random>

using Lines = std::map<std::string, std::string>;

static void Save(SDK_DRIVERC& driver, Lines& lines) {
    const auto write = [&](auto, const char* key, const char* value, auto) { return lines[key] = value, 0; };
    driver.TagSaveFileEx(write, nullptr);
}
static void Restore(SDK_DRIVERC& driver, const Lines& lines) {
    const auto read = [&](auto, const char* key, const char* whenMissing, char* value, int size, auto) {
        const auto found = lines.find(key);
        const std::string text = (found == lines.end() ? whenMissing : found->second).substr(0, size - 1);
        std::strcpy(value, text.c_str());
        return static_cast<int>(text.size());
    };
    driver.TagRestoreFileEx(read, nullptr);
}

// Every saved setting as a reader sees it, in every window
static Lines Values(SDK_DRIVERC& driver) {
    Lines values;
    for (const TagRegistryEntry& entry : driver.m_Tags) {
        if (!entry.tag->IsSaveable()) continue;
        entry.tag->ForEachVersion([&] {
            std::string& text = values[entry.tag->GetVersionKey()];
            if (entry.tag->GetType() == 2)
                text = entry.tag->GetAscii();
            else if (entry.tag->GetType() == 5)
                text = ToText(entry.tag->GetRational(0));
            else
                for (int i = 0; i < entry.tag->GetLength(); ++i) text += ToText(entry.tag->GetLong(i)) + " ";
        });
    }
    return values;
}

// Any other value that is offered, or any text, and a list of another length
static void Change(SDKTagBaseC& tag, std::minstd_rand& random) {
    static constexpr const char* Texts[] = {"\"x\"=1", "'PAID'", "\"",        " a ",  ";a;b", "=22",
                                            "[a]\r\n", "\xE4\t", "C:\\a=01b", "==ab", "a",    ""};
    const Choice choice = tag.GetChoice();
    if (tag.IsList() && choice.defaultLength < 10) tag.SetLength(static_cast<int>(random() % 4));
    if (tag.GetLength() == 0) return;
    const int entry = static_cast<int>(random() % std::max(choice.GetCount(), 1));
    const bool free = choice.kind == ChoiceKind::Any;
    if (tag.GetType() == 2)
        tag.SetAscii(free ? Texts[random() % std::size(Texts)] : choice.GetAscii(entry));
    else if (tag.GetType() == 5)
        tag.SetRational(0, free ? Rational(random() % 100) : choice.GetRational(entry));
    else
        tag.SetLong(0, free ? static_cast<int>(random() % 100) : choice.GetLong(entry));
}

class SettingsFileTest : public SettingsTest {
protected:
    static constexpr char File[] = "C:\\own.ini";
    SettingsFileTest() { d.m_bBarcodeReaderAvailable = true; }
    void ExpectValues(const Lines& expected, const std::string& when = {}) {
        for (const auto& [key, value] : Values(d)) EXPECT_EQ(value, expected.at(key)) << key << " " << when;
    }
};

// From whatever the settings are by then
class SettingsFileStart : public SettingsFileTest, public testing::WithParamInterface<const char*> {};

TEST_P(SettingsFileStart, BringsEverySettingBackInEveryWindow) {
    struct State {
        std::string file;
        Lines lines, values; // lines: of a host that writes the file itself, as this one does every second time
    };
    std::vector<State> states;
    Lines lines;
    const auto save = [&] { // over the older one
        if (states.size() % 2 == 0)
            EXPECT_EQ(host.Send(Message::SaveFile, 0, File), 0);
        else
            Save(d, lines);
        states.push_back({FileContent(File), lines, Values(d)});
    };
    for (const char* name : {"\"Mine\"", " Mine "})
        EXPECT_EQ(d.PageSize.SavePageSize({.name = name, .width = 0x10005, .length = 0x10007, .custom = true}), 0);
    const std::string_view start = GetParam();
    if (start == "TwainHost") host.BecomeTwainHost();
    host.Set("WindowCountFront", 2); // the driver keeps in mind that this host does so
    host.Set("DetectJobSep", 2);
    if (start == "Preference") {
        d.ScanAhead = 1;
        ASSERT_EQ(d.UserPreference.SavePreference("Mine"), 0);
        d.UserPreference = "Mine";
        EXPECT_EQ(d.UserPreference.GetAscii(), "Mine");
    } else if (start.find('=') != start.npos) {
        host.SetNumbers(GetParam());
    }
    save();
    std::minstd_rand random;
    for (int i = 0; i < 8; ++i) {
        for (const TagRegistryEntry& entry : d.m_Tags)
            if (entry.tag->IsSaveable()) entry.tag->ForEachVersion([&] { Change(*entry.tag, random); });
        save();
    }
    for (size_t i = 0; i < states.size(); ++i) {
        State& state = states[i];
        // A TWAIN host has one scan mode. Where that is single pages, they are neither scanned ahead nor skipped.
        if (start == "TwainHost" && state.values.at("TwainScanMode") == "1 ")
            state.values["ScanAhead"] = state.values["TagBlankSkip"] = "0 ";
        std::ofstream(platform::HostPath(File), std::ios::binary) << state.file;
        if (i % 2 == 0)
            EXPECT_EQ(host.Send(Message::RestoreFile, 0, File), 0);
        else
            Restore(d, state.lines);
        ExpectValues(state.values, "state " + std::to_string(i));
    }
}

INSTANTIATE_TEST_SUITE_P(From, SettingsFileStart,
                         testing::Values("Plain", "SamplesPerPixel=3, ScanType=4", "ScanOrientation=2", "TagAutoSize=1",
                                         "TwainHost", "Preference"));

// A program in which nobody has ever separated jobs may not know a separator when it comes.
TEST_F(SettingsFileTest, SeparatesTheJobsOfATwainHostThatHasDoneSoBefore) {
    const auto separations = [&] {
        return std::array{host.Get("PatchcodeEnable"), host.Get("TagBatchPartition"), host.Get("DetectJobSep")};
    };
    host.BecomeTwainHost();
    const Lines ofAnotherHost = {{"PatchcodeEnable", "1"}, {"TagBatchPartition", "0"}, {"DetectJobSep", "2"}};
    Restore(d, ofAnotherHost);
    EXPECT_THAT(separations(), testing::Each(0));
    host.Set("PatchcodeEnable", 1);
    Restore(d, ofAnotherHost);
    EXPECT_THAT(separations(), testing::ElementsAre(1, 0, 2));
}

TEST_F(SettingsFileTest, DoesNoHarmWhenItIsDamaged) {
    d.BarcodeEnable = 1;
    Lines saved;
    Save(d, saved);
    const Lines before = Values(d);
    Restore(d, {});
    ExpectValues(before);

    std::minstd_rand random;
    for (const char* damage : {"x", "-7", "99999999999", "1 2 3 4 5 6 7 8 9 10", "1/0", "=", " ", "\x80\xFF"}) {
        Lines damaged = saved;
        for (auto& [key, value] : damaged)
            if (random() % 2) value = damage;
        for (const auto& [key, value] : saved) damaged.emplace(key + ".Length", damage);
        Restore(d, damaged);
        for (const TagRegistryEntry& entry : d.m_Tags) {
            SDKTagBaseC& tag = *entry.tag;
            const Choice choice = tag.GetChoice();
            if (tag.GetType() != 4 || choice.kind == ChoiceKind::Any) continue;
            EXPECT_GE(tag.GetLength(), 1) << tag.GetName();
            const int value = tag.GetLong(0);
            bool offered = false;
            for (int i = 0; i < choice.GetCount() && !offered; ++i) offered = choice.GetLong(i) == value;
            EXPECT_TRUE(offered) << tag.GetName() << " " << value << " after " << damage;
        }
        Restore(d, saved);
        ExpectValues(before, damage);
    }
}

TEST_F(SettingsFileTest, TellsOneSideFromBoth) {
    d.ScanType = 0;
    d.DocumentPlace = 2; // the feeder, for one side
    Lines saved;
    Save(d, saved);
    d.ScanType = 4;
    Restore(d, saved);
    EXPECT_EQ(+d.ScanType, 3);
}

TEST_F(SettingsFileTest, KeepsTheWindowsThatAHostHasAskedForByText) {
    host.SetText("WindowCountBack", "2");
    Lines saved;
    Save(d, saved);
    Restore(d, saved);
    EXPECT_EQ(+d.WindowCountBack, 2);
}

TEST_F(SettingsFileTest, BringsTheUsersContrastBack) {
    d.Contrast = 6;
    Lines saved;
    Save(d, saved);
    d.Contrast = 7;
    d.Gamma = 1; // no contrast can be set until the file switches it off
    Restore(d, saved);
    EXPECT_EQ(+d.ContrastUser, 6);
}

// While the file is read, the panel's thread waits.
TEST_F(SettingsFileTest, TellsOfAMissingPreferenceAtItsEnd) {
    const auto read = [&](auto, const char* key, auto, char* value, int size, auto) {
        EXPECT_TRUE(platform::Boxes().empty()) << key;
        return std::snprintf(value, size, "%s", key == std::string("UserPreference") ? "Deleted" : "");
    };
    d.TagRestoreFileEx(read, nullptr);
    EXPECT_EQ(platform::Boxes().size(), 1u);
    EXPECT_EQ(d.UserPreference.GetAscii(), "");
}

TEST_F(SettingsFileTest, LosesNoLineWhenTheDiskBecomesFull) {
    d.XResolution = 600;
    const Lines before = Values(d);
    ASSERT_EQ(host.Send(Message::SaveFile), 0);
    platform::FailFileCalls(platform::FileCall::Write, ERROR_DISK_FULL);
    EXPECT_EQ(host.Send(Message::SaveFile), PixError::CannotWrite);
    d.XResolution = 100;
    EXPECT_EQ(host.Send(Message::SaveFile), PixError::CannotWrite);
    EXPECT_EQ(host.Send(Message::RestoreFile), 0);
    ExpectValues(before);
}

// In code page 932 a character's second byte may look like the backslash that parts the registry's keys.
TEST_F(SettingsFileTest, TakesEveryNameThatTheDialogTakes) {
    platform::SetCodePage(932);
    const std::string name = "\x83\x5C\x83\x5C";
    EXPECT_EQ(d.UserPreference.SavePreference(name), 0);
    EXPECT_EQ(d.UserPreference.GetChoice().GetAscii(1), name);
    d.UserPreference = name;
    EXPECT_EQ(d.UserPreference.GetAscii(), name);
    EXPECT_TRUE(platform::Boxes().empty());
    EXPECT_EQ(d.UserPreference.SavePreference("a\\b"), ERROR_INVALID_NAME);
}

// A list that is shorter than before loses its length there. What the host itself keeps in the section stays.
TEST_F(SettingsFileTest, HoldsNothingOfAnEarlierSave) {
    const auto read = [](const char* key) {
        char text[100];
        GetPrivateProfileStringA("Mine", key, "none", text, sizeof text, File);
        return std::string(text);
    };
    const auto save = [&] { EXPECT_EQ(host.Send(Message::SaveFile, reinterpret_cast<intptr_t>("Mine"), File), 0); };
    d.BarcodeEnable = 1;
    save();
    ASSERT_EQ(read("BarType.Length"), "8");
    for (const char* key : {"Owner", "XResolution(7)"}) WritePrivateProfileStringA("Mine", key, "1", File);
    d.BarType.SetLength(1);
    save();
    EXPECT_EQ(read("BarType.Length") + read("XResolution(7)") + read("Owner"), "nonenone1");

    WritePrivateProfileStringA("Mine", "BarType.Length", "8", File); // as a host's own file may hold it
    d.BarType.SetDefault();
    EXPECT_EQ(host.Send(Message::RestoreFile, reinterpret_cast<intptr_t>("Mine"), File), 0);
    EXPECT_EQ(d.BarType.GetLength(), 1);
}

TEST_F(SettingsFileTest, KeepsTextsReadable) {
    d.EndorserString = "say \"hi\" = 1";
    Lines saved;
    Save(d, saved);
    EXPECT_EQ(saved.at("EndorserString"), "say=20=22hi=22=20=3d=201");
    d.m_bDriverStarted = false;
    Lines none;
    Save(d, none);
    EXPECT_TRUE(none.empty());
    d.m_bDriverStarted = true;
}

// The host of a TWAIN layer has a file of its own where it names none.
TEST_F(SettingsFileTest, LiesWithTheHostsData) {
    std::string file;
    const auto save = [&](const char* asked) {
        file = "none";
        d.TagSaveFileEx([&](auto, auto, auto, const char* name) { return file = name ? name : "", 0; }, asked);
        return file;
    };
    EXPECT_EQ(save(nullptr), "");
    host.Send(Message::GetTwainInfo, IdOf("Window"));
    EXPECT_EQ(save(nullptr), "");
    WritePrivateProfileStringA("TQ7730X", "TwainSettingFile", "1", "setscan.ini");
    char archive[] = "archive", fax[] = "fax";
    for (char* const program : {archive, fax}) { // each has its own
        const ScopedValue running(program_invocation_short_name, program);
        EXPECT_THAT(save(nullptr), testing::EndsWith("\\Application Data\\Orvik Electronics\\Twain\\" +
                                                     std::string(program) + ".ini"));
    }
    EXPECT_EQ(save("C:\\own.ini"), "C:\\own.ini");
}
