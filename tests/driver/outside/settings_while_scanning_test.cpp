// While sheets are scanned ahead, the host may do with any setting what it likes. Its threads meet in all of them.
#include "tests/driver/scanning_host.h"
#include "tests/watchdog.h"
#include <gmock/gmock.h>

namespace {

// The further the scanner is ahead of the host, the slower it becomes: the scan lasts as long as the host works.
class ScanBeside : public ScanningHost {
public:
    ScanBeside() {
        SetResolution(100);
        SetNumbers("BitsPerSample=8, ImageWidth=104, ImageLength=64, ScanAhead=1");
        scanner.BeforeCommand([this](const std::string& name) {
            if (name == "IMAGE") Sleep(std::max(m_nStarted++ - m_nRead, 0));
            if (name == "PANEL" && std::this_thread::get_id() == m_Host) ++panelReadings;
        });
    }
    // Each sheet has a grey of its own.
    void AddSheet() {
        platform::Sheet sheet{.width = 12 * platform::UnitsPerInch, .length = platform::UnitsPerInch};
        sheet.pictures[0] =
            std::make_shared<platform::Bitmap>(1, 1, 1, std::vector{std::uint8_t(Darkest + m_nAdded++ % Greys)});
        scanner.AddSheet(std::move(sheet));
    }
    // Does something while the next page is open; answers the sheet that the page shows, or the error. Without scan
    // ahead a scan ends early: the sheets behind it come with the next.
    template <class Act> int ReadPage(Act act) {
        if (AskForPaper() != Paper) {
            platform::Advance(3000); // an empty feeder is remembered for a while
            if (AskForPaper() != Paper) return PixError::NoPage;
        }
        if (const int error = OpenPage()) return error;
        act();
        const int error = ReadData();
        ClosePage();
        ++m_nRead;
        if (error != 0 || page.data.empty()) return error - 1;
        const int grey = page.data[page.data.size() / 2];
        return (page.Tag("PhotoMetric") == 0 ? 255 - grey : grey) - Darkest;
    }
    static constexpr int Darkest = 50, Greys = 150;
    int panelReadings = 0; // by the host

private:
    const std::thread::id m_Host = std::this_thread::get_id();
    std::atomic<int> m_nStarted = 0, m_nRead = 0;
    int m_nAdded = 0;
};

// A host does it by messages, a dialog without.
void TryOut(ScanningHost& host, SDKTagBaseC& tag) {
    const int id = tag.GetTagId();
    const auto set = [&](const std::string& text) {
        id ? void(host.Send(Message::SetText, id, text.c_str())) : tag.SetValueAscii(text);
    };
    const std::string value = tag.GetLength() > 0 ? tag.GetValueAscii(0) : "";
    const Choice choice = tag.GetChoice();
    id ? void(host.Send(Message::SaveValue, id)) : tag.SaveValue();
    set(value);
    for (const int entry : {0, choice.GetCount() - 1}) set(tag.GetChoiceAscii(entry));
    id ? void(host.Send(Message::SetDefault, id)) : tag.SetDefault();
    id ? void(host.Send(Message::RestoreValue, id)) : tag.RestoreValue();
}

TEST(SettingsWhileScanning, CostNoPage) {
    ScanBeside host;
    const auto& tags = host.Inside().m_Tags;
    for (size_t i = 0; i < tags.size() + 3; ++i) host.AddSheet();
    int sheet = 0, settingsWhileScanning = 0;
    for (const TagRegistryEntry& entry : tags) {
        const Watchdog watchdog(entry.tag->GetName());
        const auto act = [&] {
            settingsWhileScanning += host.Inside().m_bScanning;
            TryOut(host, *entry.tag);
        };
        ASSERT_EQ(host.ReadPage(act), sheet++ % host.Greys) << entry.tag->GetName();
    }
    EXPECT_GT(settingsWhileScanning, sheet * 9 / 10);
}

TEST(SettingsWhileScanning, AreSavedAndRestored) {
    ScanBeside host;
    for (int i = 0; i < 12; ++i) host.AddSheet();
    const auto act = [&] {
        host.Set("Brightness", 77);
        host.panelReadings = 0;
        EXPECT_EQ(host.Send(Message::SaveFile, 0, "C:\\own.ini"), 0);
        EXPECT_EQ(host.panelReadings, 0) << "the scanner forgets a key that was read, and the scan needs it";
        host.Set("Brightness", 90);
        EXPECT_EQ(host.Send(Message::RestoreFile, 0, "C:\\own.ini"), 0);
        EXPECT_EQ(host.Get("Brightness"), 77);
        EXPECT_TRUE(host.Inside().m_bScanning);
    };
    for (int sheet = 0; sheet < 3; ++sheet) EXPECT_EQ(host.ReadPage(act), sheet);
}

} // namespace
