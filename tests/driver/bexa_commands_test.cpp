// What the family's commands look like on their way to the scanner
#include "tests/driver/started_driver.h"
#include "tests/thrown_code.h"

using namespace testing;

namespace {
std::string Hex(std::span<const std::uint8_t> bytes) {
    std::string text;
    for (const std::uint8_t byte : bytes) {
        char digits[4];
        std::snprintf(digits, sizeof digits, "%02X", byte);
        text += digits;
    }
    return text;
}
std::string Zeros(int count) { return std::string(2 * count, '0'); }

const std::string Answer = "what the scanner says";

struct BexaCommands : StartedDriver {
    using Bytes = std::vector<std::uint8_t>;
    Bytes Window(bool back = false, int samples = 0, int bits = 0, int biLevelMode = 0) {
        scanner.ForgetCommands();
        driver.SetWindow(back, samples, bits, 0, 0, biLevelMode);
        EXPECT_EQ(scanner.CommandNames(), "WINDOW");
        return scanner.Commands().back().data;
    }
    std::map<std::string, Bytes> ScanModes(bool batch = false, int samples = 0) {
        scanner.ForgetCommands();
        driver.DefineScanMode(batch, samples, 0);
        std::map<std::string, Bytes> pages;
        for (const auto& command : scanner.Commands()) pages[command.name] = command.data;
        return pages;
    }
    void SetWindows(int front, int back) {
        driver.WindowCountFront = front;
        driver.WindowCountBack = back;
    }
};

TEST_F(BexaCommands, HaveTheirBytes) {
    scanner.AddSheet();
    const struct {
        const char* name;
        std::function<void()> send;
        std::string cdb, data;
    } cases[] = {
        {"UNITS", [&] { driver.ModeSelect(); },
         "15100000"
         "0C00",
         "00000000"
         "03060000"
         "04B00000"},
        {"WINDOW", [&] { driver.SetDefaultWindow(); },
         "2400000000000000"
         "3400",
         "000000000000002C"
         "00000064"
         "0064" +
             Zeros(8) +
             "000027ED"
             "000036CC"
             "000000"
             "0208" +
             Zeros(17)},
        {"POS 1", [&] { driver.ObjectPosition(SheetMove::Load); }, "3101" + Zeros(8), ""},
        {"POS 2", [&] { driver.ObjectPosition(SheetMove::Position); }, "3102" + Zeros(8), ""},
        {"SCAN", [&] { driver.ScanCommand(true, true); }, "1B0000000200", "0001"},
        {"POS 0", [&] { driver.ObjectPosition(SheetMove::Eject); }, "3100" + Zeros(8), ""},
        {"STOP", [&] { driver.StopBatch(); }, "D80000000000", ""},
        {"INQ F0", [&] { driver.Inquiry(true); }, "1201F0001E00", Answer},
        {"PANEL", [&] { driver.ReadOperationPanel(); },
         "2800840000000000"
         "0800",
         Answer},
        {"PANEL", [&] { driver.GetScannerStatus(256); },
         "2800840001000000"
         "0800",
         Answer},
        {"PANEL W",
         [&] {
             driver.SendOperationPanel({0x123456, 1, 1, 1, 1, 0, 1});
         },
         "2A00840000000000"
         "0800",
         "0005010000123456"},
        {"GETMODE 34", [&] { driver.GetImprinterFormat(); }, "D51034005A00", Answer},
        {"GETMODE", [&] { driver.SetScanModeFlags(0, true); }, "D50032001400", Answer},
    };
    for (const auto& [name, send, cdb, data] : cases) {
        SCOPED_TRACE(name);
        scanner.ForgetCommands();
        send();
        ASSERT_EQ(scanner.CommandNames(), name);
        const platform::CommandRecord command = scanner.Commands().back();
        EXPECT_EQ(Hex(command.cdb), cdb);
        EXPECT_EQ(data == Answer ? Answer : Hex(command.data), data);
    }
}

TEST_F(BexaCommands, WindowOfAGreyPage) {
    driver.BitsPerSample = 8;
    driver.XResolution = 200;
    driver.PageSize = "A4 - 210 x 297 mm";
    EXPECT_EQ(Hex(Window()), "000000000000002C"
                             "0000"
                             "00C800C8"
                             "000008BE"
                             "00000000"
                             "000026BE"
                             "000036CC"
                             "808080"
                             "0208"
                             "0000200000"
                             "00" +
                                 Zeros(11));
    driver.AllReset(bScan, 0);
    EXPECT_EQ(Window(true)[8], 3);
}

TEST_F(BexaCommands, WindowFollowsItsSettings) {
    enum { Brightness = 30, Threshold, Contrast, Composition, Bits };
    const auto expect = [&](const char* what, const Bytes& window, std::map<int, int> bytes) {
        for (const auto& [offset, value] : bytes) EXPECT_EQ(window[offset], value) << what << " " << offset;
    };
    for (const auto& [contrast, sent] : {std::pair{1, 1}, {4, 128}, {7, 255}}) {
        driver.ContrastManual = contrast;
        expect("contrast", Window(), {{Contrast, sent}, {Composition, 0}, {Bits, 1}});
    }
    expect("dithered", Window(false, 1, 1, 2), {{Composition, 1}, {Bits, 1}});
    expect("text", Window(false, 1, 1, 1), {{Composition, 2}, {Bits, 8}, {Threshold, 128}, {Contrast, 128}});
    expect("colour", Window(false, 3, 8), {{Composition, 5}, {Bits, 8}});
    driver.FilterAsc = 1;
    driver.BrightnessManual = 7;
    expect("exposure", Window(), {{Brightness, 128}, {Threshold, 128}, {50, 3}});
    driver.Dither = "Error Diffusion";
    expect("dithered by the settings", Window(), {{Composition, 1}, {Bits, 1}});
}

TEST_F(BexaCommands, ScanModesOfABatch) {
    driver.AutoDeskew = 0;
    driver.DetectDoubleFeedLength = 1;
    driver.m_lScanAheadPagesLeft = 5;
    driver.m_bBothSides = true;
    driver.m_NewJob.Ask(false);
    auto pages = ScanModes(true);
    EXPECT_THAT(pages, SizeIs(5)); // three pages, and the key on the panel is taken back
    EXPECT_EQ(Hex(pages["MODE 32"]), "00000000"
                                     "320E"
                                     "0200"
                                     "0000"
                                     "4000"
                                     "0003"
                                     "80" +
                                         Zeros(5));
    EXPECT_EQ(Hex(pages["MODE 36"]), "00000000"
                                     "360E"
                                     "0003"
                                     "0005" +
                                         Zeros(10));
    EXPECT_EQ(Hex(pages["MODE 30"]), "00000000"
                                     "300E"
                                     "0001"
                                     "0000" +
                                         Zeros(10));

    scanner.AddSheet();
    driver.ScanSheet(true, true);
    EXPECT_FALSE(driver.m_NewJob.IsWanted()) << "it has begun";
    // A page from the scanner's memory: the batch goes on as it was.
    pages = ScanModes(false);
    EXPECT_THAT(pages, SizeIs(2));
    EXPECT_EQ(Hex(pages["MODE 32"]), "00000000"
                                     "B20E"
                                     "0200"
                                     "0000"
                                     "4000"
                                     "0003"
                                     "00" +
                                         Zeros(5));
    EXPECT_EQ(pages["MODE 36"][4], 0xB6);
}

TEST_F(BexaCommands, ColoursOfEachWindow) {
    SetWindows(2, 2);
    driver.ScanType = 4;
    driver.m_bBothSides = true;
    for (const int window : {1, 2, -1, -2}) {
        driver.Window = window;
        driver.DropOut = window > 0 ? window : 1 - window;
    }
    driver.Window = -2;
    const Bytes page = ScanModes()["MODE 36"];
    EXPECT_EQ(page[11], 2);
    EXPECT_EQ(page[12], 3);
    EXPECT_EQ(int(driver.Window), -2);
    const Bytes colour = ScanModes(false, 3)["MODE 36"];
    EXPECT_EQ(colour[11] + colour[12], 0);
}

TEST_F(BexaCommands, OneSideInColourTheOtherWithExposureAndDropOut) {
    driver.ScanType = 4;
    driver.m_bBothSides = true;
    driver.Window = -1;
    driver.DropOut = 3;
    driver.FilterAsc = 1;
    driver.FilterAscBrightness = 9;
    driver.Window = 1;
    driver.DropOut = 2;
    driver.SamplesPerPixel = 3;
    Bytes page = ScanModes()["MODE 36"];
    EXPECT_EQ(Hex({&page[9], 4}), "09000003");
    driver.ReverseScanType = 1; // the back comes first, in colour
    page = ScanModes()["MODE 36"];
    EXPECT_EQ(Hex({&page[11], 2}), "0300");
}

TEST_F(BexaCommands, WhereBlankPagesAreSkippedBothSidesHaveTheFrontsSettings) {
    driver.TagBlankSkip = 1;
    driver.m_bBothSides = true;
    driver.Window = 1;
    driver.DropOut = 1;
    const auto both = [&] { return Hex(Window()) + Hex(Window(true)) + Hex(ScanModes()["MODE 36"]); };
    const std::string ofFront = both();
    const Bytes colours = ScanModes()["MODE 36"];
    EXPECT_EQ(colours[11], 1);
    EXPECT_EQ(colours[12], 1);
    for (LongTag* const setting :
         {&driver.DropOut, &driver.ColorEmphasis, &driver.BrightnessManual, &driver.ContrastManual, &driver.FilterAsc,
          &driver.FilterAscBrightness, &driver.FilterTextEnhanced, &driver.BitsPerSample, &driver.Compression}) {
        driver.Window = -1;
        *setting = setting->GetChoice().GetLong(Choice::Last);
        driver.Window = 1;
        EXPECT_EQ(both(), ofFront) << setting->GetName();
    }
}

TEST_F(BexaCommands, ImprinterGoesOnFromItsOwnCount) {
    driver.EndorserPrintType = 1;
    driver.EndorserAddonEnable = 1;
    driver.EndorserString = "No.<C5>";
    driver.EndorserOrientation = 3;
    driver.DefineImprinter(41, 0);
    auto pages = ScanModes();
    EXPECT_EQ(pages["MODE 30"][6], 1);
    EXPECT_EQ(pages["MODE 37"].size(), 20u);
    const Bytes page = pages["MODE 34"];
    EXPECT_STREQ(reinterpret_cast<const char*>(&page[6]), "No.[00041]");
    EXPECT_EQ(Hex(std::span(page).subspan(70)), "0096"
                                                "0000"
                                                "00"
                                                "02"
                                                "01"
                                                "03010000"
                                                "00"
                                                "00010400" +
                                                    Zeros(4));

    driver.EndorserString = std::string(70, 'x');
    scanner.ForgetCommands();
    EXPECT_EQ(ThrownCode([&] { driver.DefineImprinter(1, 1); }), PixError::Parameter);
    EXPECT_EQ(scanner.CommandNames(), "");
}
} // namespace
