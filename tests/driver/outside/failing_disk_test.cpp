// Whatever is kept for the user stays whole when a step on the disk fails, and whoever wanted to store hears of it.
#include "driver/FilterProcess/barcode/barcode_log.h"
#include "driver/tagdefs/page_size_store.h"
#include "KorClassLib/named_entries.h"
#include "platform/makers/korbar.h"
#include "platform/scanner_testing.h"
#include "tests/driver/scanning_host.h"
#include "tests/driver/settings_fixture.h"
#include "tests/file_content.h"
#include "tests/scanned_pages.h"
#include <filesystem>
#include <sstream>
#include <unistd.h>

namespace {
namespace fs = std::filesystem;
using platform::FileCall;

// The machine's disk. When it is put back, everything is read anew, as by a program that has just been started.
class Disk {
public:
    ~Disk() { fs::remove_all(m_Kept); }
    void Keep() const {
        fs::remove_all(m_Kept);
        fs::copy(platform::Root(), m_Kept, fs::copy_options::recursive);
    }
    void PutBack() const {
        platform::ResetRoot();
        fs::copy(m_Kept, platform::Root(), fs::copy_options::recursive | fs::copy_options::overwrite_existing);
    }
    void Restart() const {
        Keep();
        PutBack();
    }

private:
    const fs::path m_Kept = fs::temp_directory_path() / ("kept-disk-" + std::to_string(getpid()));
};

std::string PreferenceText(Driver& d) {
    CRegistryKey key;
    DWORD values = 0;
    if (NamedEntries(MakerKey + d.GetScannerKeyName() + "\\UserPreference").Open(key, "Mine")) return "none";
    RegQueryInfoKeyA(key.Get(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &values, nullptr, nullptr,
                     nullptr, nullptr);
    const int marks = key.GetDword("Draft.Whole", 0) != 0; // a draft that stands in for the entry
    return std::to_string(values - marks) + " " + key.GetString("XResolution(1)") + " " + key.GetString("BarLogFile");
}

struct Storing {
    const char* name;
    int (*store)(LinkedDriver& host, Driver& d, int value); // 0, or what the user is told
    std::string (*read)(Driver& d);
};
const Storing Storings[] = {
    {"setscan.ini",
     [](LinkedDriver& host, Driver& d, int value) {
         return host.Send(Message::SetText, "DefaultPageSize", d.DefaultPageSize.GetChoice().GetAscii(value).c_str());
     },
     [](Driver&) { return FileContent("C:\\Windows\\setscan.ini"); }},
    {"a settings file",
     [](LinkedDriver& host, Driver& d, int value) {
         d.XResolution = 100 * value;
         d.BarLogFile = std::to_string(value);
         return host.Send(Message::SaveFile, 0, "C:\\mine.ini");
     },
     [](Driver&) { return FileContent("C:\\mine.ini"); }},
    {"a preference",
     [](LinkedDriver&, Driver& d, int value) {
         d.XResolution = 100 * value;
         d.BarLogFile = std::to_string(value);
         return d.UserPreference.SavePreference("Mine");
     },
     PreferenceText},
    {"a page size",
     [](LinkedDriver&, Driver& d, int value) {
         const auto size = static_cast<unsigned>(value);
         return PageSizeStore(d.GetScannerKeyName()).Save({.name = "Mine", .width = size, .length = size, .index = 0});
     },
     [](Driver& d) {
         std::ostringstream text;
         for (const StoredPageSize& size : PageSizeStore(d.GetScannerKeyName()).Read())
             text << size.name << size.width << "x" << size.length << " ";
         return text.str();
     }},
    {"a deleted preference",
     [](LinkedDriver&, Driver& d, int value) {
         return value == 2 ? d.UserPreference.DeletePreference("Mine") : d.UserPreference.SavePreference("Mine");
     },
     PreferenceText},
    {"the imprinter's counter",
     [](LinkedDriver& host, Driver& d, int value) {
         d.EndorserEnable = 1;
         d.EndorserString = "<C2C3>";
         return host.SendNumber(Message::SetLong, IdOf("EndorserIncStart"), value);
     },
     [](Driver& d) {
         CRegistryKey key;
         NamedEntries(MakerKey + d.GetScannerKeyName()).Open(key, "Endorser");
         return std::to_string(key.GetDword("Counter1", 0));
     }},
};

class FailingDisk : public SettingsTest {
protected:
    const Disk disk;
};

TEST_F(FailingDisk, LeavesWhatWasStoredOrTheNewOne) {
    WritePrivateProfileStringA("Other", "Key", "kept", "C:\\mine.ini");
    for (const Storing& storing : Storings) {
        ASSERT_EQ(storing.store(host, d, 2), 0) << storing.name;
        disk.Restart();
        const std::string newOne = storing.read(d);
        ASSERT_EQ(storing.store(host, d, 1), 0) << storing.name;
        disk.Restart();
        const std::string old = storing.read(d);
        ASSERT_NE(old, newOne) << storing.name;
        for (const bool lasts : {false, true}) {
            bool isAhead = false; // the failing step was not reached
            for (int spared = 0; !isAhead; spared += spared < 8 ? 1 : spared) {
                disk.PutBack();
                if (lasts)
                    platform::FailFileCalls(FileCall::Step, ERROR_ACCESS_DENIED, spared);
                else
                    platform::FailNextFileCall(FileCall::Step, ERROR_ACCESS_DENIED, spared);
                const int answer = storing.store(host, d, 2);
                isAhead = platform::IsFaultAhead(FileCall::Step);
                platform::FailNextFileCall(FileCall::Step, 0);
                disk.Restart();
                const std::string stored = storing.read(d);
                EXPECT_TRUE(stored == newOne || (stored == old && answer != 0))
                    << storing.name << ", answer " << answer << " after " << spared << (lasts ? " and on" : "") << ": "
                    << stored.substr(0, 500);
                EXPECT_EQ(storing.store(host, d, 1), 0) << "the disk works again";
                EXPECT_EQ(storing.read(d), old) << storing.name;
                if (HasFailure()) return;
            }
        }
    }
}

// Each page has its line, and a page that could not be written takes no other with it.
TEST_F(FailingDisk, KeepsWholeLinesInTheBarcodeLog) {
    const char* const path = "C:\\codes.csv";
    const auto append = [&](const char* code) { AppendToBarcodeLog(path, {{{korbar::Code39, code}}}); };
    append("FIRST");
    disk.Keep();
    for (const DWORD partOfLine : {1, 25}) {
        disk.PutBack();
        platform::WriteShort(partOfLine);
        append("SECOND");
        append("THIRD");
        const std::string log = FileContent(path);
        EXPECT_EQ(std::ranges::count(log, '\n'), 2) << log;
        EXPECT_THAT(log, testing::ContainsRegex("^\"[^\"]*\",\"FIRST\"\r\n\"[^\"]*\",\"THIRD\"\r\n$"));
    }
}

// A driver is made and started while its host has too many files open.
TEST_F(FailingDisk, CostsNothingWhenADriverStarts) {
    ASSERT_EQ(d.UserPreference.SavePreference("Mine"), 0);
    const std::string settings = FileContent("C:\\Windows\\setscan.ini"), preference = PreferenceText(d);
    host.End();
    disk.Keep();
    for (const bool lasts : {false, true})
        for (int spared = 0; spared < 20; spared += 1 + spared / 2) {
            SCOPED_TRACE(spared);
            disk.PutBack();
            if (lasts)
                platform::FailFileCalls(FileCall::Step, ERROR_ACCESS_DENIED, spared);
            else
                platform::FailNextFileCall(FileCall::Step, ERROR_ACCESS_DENIED, spared);
            try {
                LinkedDriver other;
                other.Send(Message::StartDriver);
                platform::FailNextFileCall(FileCall::Step, 0); // the host has closed some by now
            } catch (const host::DriverError&) {
                platform::FailNextFileCall(FileCall::Step, 0);
            }
            disk.Restart();
            EXPECT_EQ(FileContent("C:\\Windows\\setscan.ini"), settings);
            LinkedDriver next;
            EXPECT_EQ(next.Send(Message::StartDriver), 0);
            EXPECT_EQ(PreferenceText(static_cast<Driver&>(next.Inside())), preference);
        }
}

// An ordinary user may not write there, and a new installation has no setscan.ini.
TEST(UnwritableWindowsFolder, CostsNoChoice) {
    const FreshMachine machine([] {
        fs::remove(platform::HostPath("C:\\Windows\\setscan.ini"));
        platform::FailFileCalls(FileCall::Write, ERROR_ACCESS_DENIED);
    });
    LinkedDriver host;
    host.Start();
    EXPECT_EQ(host.GetText("PageSize"), "Letter - 8.5 x 11 in");

    const std::string a4 = "A4 - 210 x 297 mm";
    EXPECT_EQ(host.Send(Message::SetText, "DefaultPageSize", a4.c_str()), PixError::CannotWrite) << "at the next start";
    EXPECT_EQ(host.Send(Message::SetDefault, "PageSize"), 0);
    EXPECT_EQ(host.GetText("PageSize"), a4);

    platform::AddScanner({.target = 5});
    platform::UseDialog([&](HWND dialog) {
        EXPECT_EQ(host.Send(Message::SetText, "Config_1", "Orvik TQ-7730X on SCSI 5"), PixError::CannotWrite);
        SendMessageA(dialog, WM_COMMAND, IDOK, 0);
    });
    EXPECT_EQ(host.Send(Message::ConfigureDialog), 0);
    EXPECT_EQ(static_cast<Driver&>(host.Inside()).m_szConnection, "SCSI 5");
}

// The page sizes of the model are stored at the first start.
TEST(DiskThatFillsUp, CostsNoPageSize) {
    for (const int stored : {0, 20, 45, 1000}) {
        const FreshMachine machine(
            [&] { platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_DISK_FULL, stored); });
        LinkedDriver host;
        host.Start();
        Driver& d = static_cast<Driver&>(host.Inside());
        const auto offered = [&] {
            std::string names;
            for (const SDKChoiceAsciiEntryC& size : d.PageSize.GetChoice().texts) names += size.text + ", ";
            return names;
        };
        std::string names;
        for (const SDKChoiceAsciiEntryC& size : d.m_pPaperSizes) names += size.text + ", ";
        EXPECT_EQ(offered(), names) << stored;
        EXPECT_EQ(host.GetText("PageSize"), "Letter - 8.5 x 11 in") << stored;
        platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_SUCCESS);
        EXPECT_EQ(d.PageSize.SavePageSize({.name = "Mine", .width = 0x10005, .length = 0x10007, .custom = true}), 0);
        EXPECT_EQ(offered(), names + "Mine, ") << stored;
    }
}

// Its host has no file handle left, or the disk is full. Only what is to be stored needs one.
TEST_F(FailingDisk, CostsNoPage) {
    const auto black = std::make_shared<platform::Bitmap>(1, 1, 1, std::vector<std::uint8_t>{0});
    for (const char* settings : {"ScanAhead=0", "ScanAhead=1, ScanType=4", "TagBlankSkip=1, TagAutoSize=1"}) {
        SCOPED_TRACE(settings);
        host.Send(Message::SetDefault, 0);
        host.SetNumbers(std::string("XResolution=100, ") + settings);
        platform::Advance(3000); // an empty feeder is remembered for a while
        platform::TheScanner().AddSheet({.length = platform::UnitsPerInch, .pictures = {black, black}});
        platform::FailFileCalls(FileCall::Step, ERROR_ACCESS_DENIED);
        host::PageReader reader(host);
        EXPECT_FALSE(ReadAll(reader).empty());
        platform::FailFileCalls(FileCall::Step, 0);
    }
}

// The imprinter counts on in the scanner. That its counter cannot be stored is told to whoever sets it.
TEST(UnwritableRegistry, CostsNoNumberedPageAndHidesNoError) {
    ScanningHost host;
    host.SetResolution(100);
    host.SetText("EndorserString", "No <C1>");
    host.Set("EndorserIncStart", 1);
    platform::FailRegistryCalls(platform::RegistryCall::Write, ERROR_ACCESS_DENIED);
    host.scanner.AddSheets({{}, {}, {}});
    std::vector<std::string> texts;
    for (const DeliveredPage& page : host.ScanAll()) texts.push_back(page.Text("LastPageEndorser"));
    EXPECT_THAT(texts, testing::ElementsAre("No 1", "No 2", "No 3"));

    platform::Advance(3000); // an empty feeder is remembered for a while
    EXPECT_EQ(host.AskForPaper(), ScanningHost::NoPaper);
    host.scanner.AddSheet();
    host.scanner.SetFault({"POS 1", platform::PaperJam});
    platform::Advance(3000);
    EXPECT_EQ(host.AskForPaper(), PixError::Jam);
    EXPECT_EQ(host.SendNumber(Message::SetLong, IdOf("EndorserIncStart"), 7), PixError::CannotWrite);
    platform::FailRegistryCalls(platform::RegistryCall::Write, 0);
}

} // namespace
