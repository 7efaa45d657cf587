// A setting that comes back brings back what it had changed elsewhere: all reads as before, and the next page is the
// same.
#include "sdklib/tags/tag_scopes.h"
#include "tests/driver/scanning_host.h"
#include <gmock/gmock.h>
#include <random>

namespace {

using Values = std::map<std::string, std::string>;

struct StartState {
    const char* name;
    void (*prepare)(ScanningHost&);
};
void PrintTo(const StartState& state, std::ostream* out) { *out << state.name; }

constexpr StartState States[] = {
    {"Plain", [](ScanningHost&) {}},
    {"ColourDuplex", [](ScanningHost& host) { host.SetNumbers("SamplesPerPixel=3, BitsPerSample=8, ScanType=4"); }},
    {"TwoForms",
     [](ScanningHost& host) {
         host.SetNumbers("WindowCountFront=2, Window=2, SamplesPerPixel=3, BitsPerSample=8, XResolution=100, "
                         "Window=1, XResolution=200, Brightness=90, Window=0");
     }},
    {"Landscape", [](ScanningHost& host) { host.SetNumbers("DataOrientation=2, BarcodeEnable=1, BarSearchArea=1"); }},
    {"TextEnhancement", [](ScanningHost& host) { host.SetNumbers("FilterTextEnhanced=1, EndorserAddonEnable=1"); }},
    {"AutomaticSize", [](ScanningHost& host) { host.SetNumbers("TagAutoSize=1, PatchcodeEnable=1"); }},
    {"TwainHost",
     [](ScanningHost& host) {
         host.BecomeTwainHost();
         host.SetNumbers("ManualFeedEx=2, TagBatchPartition=2, TagBlankSkip=1");
     }},
    {"Preference", [](ScanningHost& host) {
         host.SetNumbers("XResolution=100, ImageWidth=640, ImageLength=320");
         EXPECT_EQ(host.Inside().UserPreference.SavePreference("Mine"), 0);
         host.Inside().UserPreference.Select("Mine");
     }}};

class EveryState : public testing::TestWithParam<StartState> {
protected:
    EveryState() {
        host.SetResolution(100);
        GetParam().prepare(host);
        host.TakeCommands();
    }
    ScanningHost host;
    Driver& d = host.Inside();
    std::mt19937 random{7};

    // What a host can set; not what the driver counts or tells, an address, the scanner's own, or its choice
    std::vector<SDKTagBaseC*> Settings() {
        const std::vector<SDKTagBaseC*> others = {&d.TagScannedPageCount,
                                                  &d.TagFeedCount,
                                                  &d.LastError,
                                                  &d.StartButtonColor,
                                                  &d.Config_1,
                                                  &d.ScannerID,
                                                  &d.DefaultPageSize,
                                                  &d.ScannerPanelCounter,
                                                  &d.ScannerTotalCounter,
                                                  &d.ScannerButton,
                                                  &d.DocumentDetected};
        std::vector<SDKTagBaseC*> tags;
        for (const TagRegistryEntry& entry : d.m_Tags)
            if (entry.id != 0 && std::ranges::count(others, entry.tag) == 0 && !dynamic_cast<AddressTag*>(entry.tag))
                tags.push_back(entry.tag);
        return tags;
    }
    Values Stored() {
        Values values;
        for (const TagRegistryEntry& entry : d.m_Tags)
            if (entry.tag != &d.LastError)
                entry.tag->ForEachVersion([&] { values[entry.tag->GetVersionKey()] = entry.tag->StoredText(); });
        return values;
    }
    Values Readings() { // with what each allows, in each window
        Values values;
        for (Selected window(d.Window, -2); window.value <= 2; ++window.value) {
            for (SDKTagBaseC* tag : Settings()) {
                const Choice choice = tag->GetChoice();
                const std::string last =
                    choice.kind == ChoiceKind::Any ? "" : tag->GetChoiceAscii(choice.GetCount() - 1);
                values[tag->GetName() + std::to_string(window.value)] =
                    (tag->GetLength() > 0 ? tag->GetValueAscii(0) : "none") + " of " + last;
            }
        }
        return values;
    }
    std::vector<unsigned char> NextPage() {
        platform::Advance(3000); // an empty feeder is remembered for a while
        host.scanner.AddSheet();
        std::vector<unsigned char> data;
        for (const DeliveredPage& page : host.ScanAll()) data.insert(data.end(), page.data.begin(), page.data.end());
        EXPECT_EQ(data.empty(), d.ManualFeedEx != 0) << "a sheet that is put in waits for its operator";
        return data;
    }
    static std::vector<std::string> Differences(const Values& before, const Values& after) {
        std::vector<std::string> all;
        for (const auto& [name, value] : after)
            if (before.at(name) != value) all.push_back(name + ": " + before.at(name) + " -> " + value);
        return all;
    }

    int IdForHost(SDKTagBaseC& tag) { return &tag == &d.ManualFeedEx ? 0x1061 : tag.GetTagId(); }
    int Change(SDKTagBaseC& tag, int index = 0) { // to any value that it allows
        const Choice choice = tag.GetChoice();
        const int entry = choice.kind == ChoiceKind::Any ? 0 : int(random() % unsigned(choice.GetCount()));
        const int id = IdForHost(tag) | index << 16;
        if (tag.GetType() == TagType::Ascii) {
            const std::string text = choice.kind == ChoiceKind::Any ? "Text" : choice.GetAscii(entry);
            return host.Send(Message::SetText, id, text.c_str());
        }
        const Rational value = choice.kind == ChoiceKind::Any ? Rational(random() % 100) : choice.GetRational(entry);
        if (tag.GetType() == TagType::Rational) return host.Send(Message::SetRational, id, &value);
        return host.SendNumber(Message::SetLong, id, value.IntegerPart());
    }
};

TEST_P(EveryState, ComesBackWithAPoppedSettingAndWithWindowsThatAreSwappedTwice) {
    const auto page = NextPage();
    const Values stored = Stored(), readings = Readings();
    for (SDKTagBaseC* tag : Settings()) {
        const int id = IdForHost(*tag);
        for (int i = 0; i < 2; ++i) EXPECT_EQ(host.Send(Message::SaveValue, id), 0);
        Change(*tag);
        EXPECT_EQ(host.Send(Message::FlushValue, id), 0);
        EXPECT_EQ(host.Send(Message::RestoreValue, id), 0);
        EXPECT_THAT(Differences(stored, Stored()), testing::IsEmpty()) << tag->GetName();
    }
    EXPECT_EQ(host.Send(Message::SaveValue), 0);
    for (SDKTagBaseC* tag : Settings()) Change(*tag);
    EXPECT_EQ(host.Send(Message::RestoreValue), 0);
    EXPECT_THAT(Differences(stored, Stored()), testing::IsEmpty()) << "all together";
    for (const auto& [first, second] : {std::pair(1, 2), std::pair(-1, 1)}) {
        for (int i = 0; i < 2; ++i) EXPECT_EQ(host.SendNumber(Message::SwapWindows, first, second), 0);
        EXPECT_THAT(Differences(stored, Stored()), testing::IsEmpty()) << first << " and " << second;
    }
    EXPECT_THAT(Differences(readings, Readings()), testing::IsEmpty());
    EXPECT_TRUE(NextPage() == page);
}

TEST_P(EveryState, StaysWhenASettingIsSetToWhatItReads) {
    host.Choose("PageSize=A5");
    host.Set("ImageWidth", 320);
    Values before = Stored();
    for (SDKTagBaseC* tag : Settings()) {
        // These start anew with the whole page.
        if (tag == &d.PageSize || tag == &d.PageSizeEx || tag == &d.XResolution || tag == &d.YResolution) continue;
        const int id = IdForHost(*tag);
        const Rational rational = tag->GetType() == TagType::Rational ? tag->GetRational(0) : 0;
        int number = 0;
        if (tag->GetType() == TagType::Ascii) {
            host.Send(Message::SetText, id, tag->GetAscii().c_str());
        } else if (tag->GetType() == TagType::Rational) {
            host.Send(Message::SetRational, id, &rational);
        } else if (host.Send(Message::GetLong, id, &number) == 0) {
            host.SendNumber(Message::SetLong, id, number);
        }
        const Values after = Stored();
        EXPECT_THAT(Differences(before, after), testing::Each(testing::StartsWith(tag->GetName()))) << tag->GetName();
        before = after;
    }
}

TEST_P(EveryState, StaysWhenASetIsRefused) {
    const Values stored = Stored();
    for (SDKTagBaseC* tag : Settings()) {
        host.TakeCommands();
        const bool isOff = !tag->IsEnabled();
        if (isOff) Change(*tag);
        const bool takesAnyIndex =
            tag == &d.TwainScanTypeAuto || tag == &d.BarTypeCount || tag == &d.BarOrientationCount;
        if (tag->GetType() != TagType::Ascii && !tag->IsList() && !takesAnyIndex) {
            EXPECT_EQ(Change(*tag, 999), PixError::Parameter) << tag->GetName();
        }
        EXPECT_EQ(host.TakeCommands(), "") << tag->GetName();
        EXPECT_THAT(Differences(stored, Stored()), testing::IsEmpty()) << tag->GetName();
    }
}

TEST(PoppedSettings, LeaveWhatTheHostItselfHasSetMeanwhile) {
    constexpr char A5[] = "A5 - 148 x 210 mm";
    const struct {
        const char *pushed, *value, *own;
        int ownValue;
    } cases[] = {{"PatchcodeEnable", "1", "DetectJobSep", 2},
                 {"PatchcodeEnable", "1", "DetectJobSep", 1},
                 {"RecognizeDirection", "1", "DataOrientation", 3},
                 {"DataOrientation", "3", "ImageLength", 640},
                 {"ScanOrientation", "3", "ImageWidth", 640},
                 {"DataOrientation", "3", "ImageWidth", 2480},
                 {"PageSize", A5, "ImageWidth", 640},
                 {"PageSizeEx", A5, "ImageWidth", 640},
                 {"PageSizeEx", "Auto-detection", "Deskew", 1},
                 {"PageSizeLegal", "1", "ImageWidth", 640},
                 {"PageSizeLegal", "0", "ImageLength", 640},
                 {"PageSizeRotated", "0", "ImageWidth", 640}};
    for (const auto& [pushed, value, own, ownValue] : cases) {
        ScanningHost host;
        SCOPED_TRACE(std::string(pushed) + ", " + own);
        const std::string before = host.GetText(pushed);
        host.Set("ImageWidth", 320);
        host.Send(Message::SaveValue, pushed);
        host.SetText(pushed, value);
        host.Set(own, ownValue);
        const int set = host.Get(own);
        host.Send(Message::RestoreValue, pushed);
        EXPECT_EQ(host.GetText(pushed), before);
        EXPECT_EQ(host.Get(own), set);
    }
}

INSTANTIATE_TEST_SUITE_P(, EveryState, testing::ValuesIn(States), [](const auto& row) { return row.param.name; });

} // namespace
