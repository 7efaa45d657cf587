// The driver's own commands, and what it makes of their failures
#include "driver/scsi/panel_items.h"
#include "host/messages.h"
#include "KorClassLib/registry_key.h"
#include "tests/driver/started_driver.h"
#include "tests/thrown_code.h"

using namespace testing;
using platform::Sense;

namespace {

struct ScsiDriver : StartedDriver {
    void Fail(const Sense& sense, int expected) {
        scanner.SetFault({"TUR", sense});
        EXPECT_EQ(driver.TestUnitReady(), expected);
    }
    void PutPages() {
        const unsigned char line[4]{};
        for (CPageImageBuffer* page : {&driver.m_pPageFrontImageBuffer, &driver.m_pPageBackImageBuffer})
            page->Write(line, sizeof line);
        driver.m_ReSampling = ReSampling::On;
    }
    bool HasPages() {
        return driver.m_pPageFrontImageBuffer.GetSize() != 0 && driver.m_pPageBackImageBuffer.GetSize() != 0;
    }
    std::vector<unsigned char> LastData() { return scanner.Commands().back().data; }
};

TEST_F(ScsiDriver, AJamTakesThePagesThatWereRead) {
    PutPages();
    Fail(platform::NotReady, -4400);
    EXPECT_TRUE(HasPages());
    EXPECT_TRUE(driver.IsReSampled());
    Fail(platform::CoverOpen, -4429);
    EXPECT_EQ(driver.m_ReSampling, ReSampling::Open);
    EXPECT_FALSE(HasPages());
}

TEST_F(ScsiDriver, ThePagesOfAScanBelongToItsThread) {
    PutPages();
    driver.m_dwShortTransferResidue = 1000;
    driver.m_bScanning = true; // by another thread
    Fail(platform::CoverOpen, -4429);
    EXPECT_TRUE(HasPages());
    EXPECT_TRUE(driver.IsReSampled());
    EXPECT_EQ(driver.m_dwShortTransferResidue, 1000u);
    EXPECT_TRUE(driver.m_bPagesLost);

    driver.m_dwScanThreadId = GetCurrentThreadId();
    driver.m_bPageFed = true;
    EXPECT_EQ(ThrownCode([&] { driver.FeedPage(); }), -4429) << "the next sheet may not take the lost one's place";
}

TEST_F(ScsiDriver, TellsTheHardwareError) {
    scanner.SetHardwareError(0x1A);
    Fail({4, 0x80, 0x03}, -4431);
    EXPECT_EQ(driver.m_lHardwareError, 0x1A);
    EXPECT_EQ(driver.GetHardwareErrorText(0x1A), "Scanner hardware problem: 01A");
    platform::AddTranslation("Scanner hardware problem: %03X", "Geraetefehler: %s"); // would read from anywhere
    EXPECT_EQ(driver.GetHardwareErrorText(0x1A), "Scanner hardware problem: 01A");

    scanner.SetFault({"DIAG", {4, 0x80, 0x03}});
    Fail({4, 0x80, 0x03}, -4431);
    EXPECT_EQ(driver.m_lHardwareError, 0);
}

TEST_F(ScsiDriver, OneInquiryServesAllDriversOfAScanner) {
    const ConstBytes answer = driver.StandardInquiry();
    ASSERT_EQ(answer.size(), 400u);
    EXPECT_EQ(std::string(answer.begin() + 16, answer.begin() + 24), "TQ-7730X");
    SDK_DRIVERC& common = driver;
    EXPECT_EQ(common.SDK_DRIVERC::Inquiry(true).WindowWidth, 7200u);
    scanner.ForgetCommands();

    BexaDriver second;
    second.m_bDriverStarted = true;
    second.m_Device.Initialize(0);
    second.m_Device.Open("SCSI 3:0");
    EXPECT_EQ(second.StandardInquiry().data(), answer.data());
    EXPECT_EQ(second.Inquiry(false).WindowWidth, 7200u);
    EXPECT_THAT(scanner.Commands(), IsEmpty());
    platform::AddScanner({.target = 4}, "TQ-3410");
    second.m_Device.Open("SCSI 4");
    const ConstBytes other = second.StandardInquiry();
    EXPECT_EQ(std::string(other.begin() + 16, other.begin() + 23), "TQ-3410");
}

TEST_F(ScsiDriver, ServiceDataKeepTheVendorsArea) {
    std::vector<unsigned char> block(128);
    for (int i = 64; i < 128; ++i) block[i] = static_cast<unsigned char>(i);
    const struct {
        unsigned char bytes[4];
        int value;
    } values[] = {{{0, 0, 7, 0xD0}, 2000},
                  {{0, 0, 7, 0xD1}, 0},
                  {{0xFF, 0xFF, 0xF8, 0x30}, -2000},
                  {{0xFF, 0xFF, 0xF8, 0x2F}, 0}};
    for (const auto& [bytes, value] : values) {
        std::ranges::copy(bytes, block.begin() + 68);
        std::ranges::copy(block, driver.m_abServiceData);
        EXPECT_EQ(driver.ReadServiceInfo()->VendorValueA, value);
    }
    driver.ExecuteRawWrite(std::to_array<unsigned char>({0x2A, 0, 0x8C, 0, 0, 0, 0, 0, 0x80, 0}), block);
    EXPECT_TRUE(driver.SendServiceInfo({.PaperSupply = 12345}));
    EXPECT_THAT(LastData(), ElementsAreArray([&] {
                    block[6] = 0x30;
                    block[7] = 0x39;
                    return block;
                }()));

    scanner.SetFault({"SERVICE", platform::WrongState});
    driver.m_bServiceDataRead = false; // nothing to send back
    EXPECT_FALSE(driver.SendServiceInfo({}));
    EXPECT_EQ(scanner.Commands().back().name, "SERVICE");
}

TEST_F(ScsiDriver, ReadsImageDataAsTheHostSeesThem) {
    scanner.AddSheet();
    driver.ObjectPosition(SheetMove::Load);
    driver.ScanCommand(false, true);
    unsigned char grey[6], bilevel[6];
    driver.m_WindowFormat.front.bitsPerPixel = 8;
    EXPECT_EQ(driver.ReadImageData(grey), 0);
    driver.m_WindowFormat.front.bitsPerPixel = 1;
    scanner.SetFault({"IMAGE", platform::PaperJam});
    EXPECT_EQ(driver.ReadImageData(bilevel), -4426);
    EXPECT_EQ(bilevel[0], 0x95); // 0x6A, where nothing was read

    driver.m_Device.Open("None");
    EXPECT_EQ(driver.ReadImageData(bilevel), 0);
    EXPECT_THAT(bilevel, Each(0x7F));
    EXPECT_TRUE(driver.GetReadPaperCheck());
}

TEST_F(ScsiDriver, LooksForPaper) {
    EXPECT_FALSE(driver.GetReadPaperCheck());
    EXPECT_FALSE(driver.ProbeObjectPosition());
    scanner.SetFault({"POS 1", platform::NotReady});
    EXPECT_TRUE(driver.ProbeObjectPosition()); // the scan will see
    scanner.AddSheet();
    EXPECT_TRUE(driver.GetReadPaperCheck());
    scanner.SetFault({"PAPER", platform::NoPaper});
    EXPECT_FALSE(driver.GetReadPaperCheck());
    scanner.SetFault({"PAPER", platform::NotReady});
    EXPECT_EQ(ThrownCode([&] { driver.GetReadPaperCheck(); }), -4400);
}

TEST_F(ScsiDriver, SendsGammaTables) {
    for (int i = 0; i < 256; ++i) driver.GammaRedBack.Store(i, 255 - i);
    EXPECT_EQ(driver.SendGammaData(1798), 0);
    EXPECT_THAT(scanner.Commands().back().cdb, ElementsAre(0x2A, 0, 3, 0, 0xD0, 0, 0, 1, 0, 0));
    EXPECT_EQ(LastData()[1], 254);
    driver.GammaRedBack.Store(1, 0);
    EXPECT_EQ(driver.ReadGammaData(1798), 0);
    EXPECT_EQ(driver.GammaRedBack.Stored(1), 254);
    EXPECT_EQ(driver.SendGammaData(1388), -4501);
}

TEST_F(ScsiDriver, AScanGetsTheGammaTablesOfItsSides) {
    const std::pair<bool, std::vector<int>> rows[] = {{false, {0xC2, 0xD0, 0xC8, 0xC4}},
                                                      {true, {0x82, 0xC2, 0x90, 0x88, 0x84, 0xD0, 0xC8, 0xC4}}};
    driver.Gamma = 1;
    driver.ReverseScanType = 1;
    for (const auto& [bothSides, expected] : rows) {
        driver.m_bBothSides = bothSides;
        scanner.ForgetCommands();
        scanner.SetFault({"GAMMA W", platform::NotReady}); // of the first one only
        ThrownCode([&] { driver.ScanSheet(bothSides, false); });
        std::vector<int> tables;
        for (const platform::CommandRecord& command : scanner.Commands())
            if (command.name == "GAMMA W") tables.push_back(command.cdb[4]);
        EXPECT_EQ(tables, expected);
    }
}

TEST_F(ScsiDriver, CommonCommandsComeFromTheSettings) {
    driver.XResolution = 200;
    ThrownCode([&] { driver.SDK_DRIVERC::ModeSelect(); }); // this family knows only its own unit
    EXPECT_EQ(LastData()[9], 200);
    driver.SamplesPerPixel = 1;
    driver.BitsPerSample = 8;
    driver.SDK_DRIVERC::SetWindow(true);
    const std::vector<unsigned char> window = LastData();
    EXPECT_EQ(window[8], 0); // one window serves both sides
    EXPECT_EQ(window[11], 200);
    EXPECT_EQ(window[33], 2);
    EXPECT_EQ(window[34], 8);
    EXPECT_EQ(window[32], 128) << "contrast 4 of 7";
    EXPECT_EQ(driver.m_WindowFormat.back.bitsPerPixel, 8);
    for (const bool batch : {true, false}) {
        driver.SDK_DRIVERC::DefineScanMode(batch);
        EXPECT_EQ(LastData()[10], batch ? 0x40 : 0);
        EXPECT_EQ(driver.m_bBatchMode, batch);
    }
}

TEST_F(ScsiDriver, SettingThePanelCounterKeepsKeysAndLamp) {
    OperationPanelRecord panel{.PanelCounter = 0x100, .StartLED = 1, .NewFileKey = 1, .MFKey = 1};
    driver.SendOperationPanel(panel);
    scanner.ForgetCommands();
    driver.SendPanelSetting(CounterItem, 0, 0x200);
    EXPECT_THAT(LastData(), ElementsAre(0, 5, 1, 0, 0, 0, 2, 0));
    driver.SendPanelSetting(CounterItem, 0, 0x200); // as it is
    EXPECT_EQ(scanner.CommandNames(), "PANEL, PANEL W, PANEL");
    EXPECT_EQ(driver.ExchangePanelValue(0), 1);
    EXPECT_EQ(driver.ExchangePanelValue(1), 0);
}

struct OtherFamily : BexaDriver { // whose panel has settings, and keys that can be locked
    OtherFamily() {
        m_Device.Initialize(0);
        m_Device.Open("SCSI 3");
        m_bDriverStarted = m_bKeyLocked = true;
    }
    PanelReadRecord GetReadPanel() override { return SDK_DRIVERC::GetReadPanel(); }
};

TEST(ScsiPanel, SendsASettingThatChanges) {
    platform::Reset();
    OtherFamily driver;
    PanelReadRecord panel{.NPAuto = 1, .BorderFraming = 1};
    panel.Brightness = 5;
    panel.AEIntensity = 3;
    driver.m_PanelRead.Store(panel); // fresh: it is not read again
    const std::vector<int> nothing;
    const struct {
        int item, value;
        std::vector<int> sent;
    } cases[] = {{BrightnessItem, 7, {0, 0x14, 7, 3, 0, 0, 0, 0}},
                 {BrightnessItem, 5, nothing},
                 {NPPositiveItem, 1, {0, 0x12, 5, 3, 0, 0, 0, 0}}, // in place of automatic
                 {NPPositiveItem, 0, nothing},
                 {NPAutoItem, 0, {0, 0x14, 5, 3, 0, 0, 0, 0}},
                 {AEItem, 9, {0, 0x94, 5, 3, 0, 0, 0, 0}},
                 {2, 1, nothing}}; // no such item
    for (const auto& [item, value, sent] : cases) {
        platform::TheScanner().ForgetCommands();
        driver.SendPanelSetting(item, value);
        const std::vector<platform::CommandRecord> commands = platform::TheScanner().Commands();
        ASSERT_EQ(commands.size(), sent.empty() ? 2u : 3u) << item;
        EXPECT_THAT(commands.front().cdb, ElementsAre(0xE2, 0, 0, 0, 0, 0, 0, 0, 2, 0));
        EXPECT_THAT(commands.front().data, ElementsAre(0xC0, 0xFF)); // all keys
        EXPECT_EQ(commands.back().cdb[0], 0xE3);
        EXPECT_THAT(sent.empty() ? std::vector<unsigned char>() : commands[1].data, ElementsAreArray(sent)) << item;
    }
}

TEST_F(ScsiDriver, ImprinterCountersOutliveTheDriver) {
    const std::string path = "Software\\Orvik Electronics Inc.\\" + driver.GetScannerKeyName() + "\\Endorser";
    const auto stored = [&](const char* name) {
        CRegistryKey key;
        key.Open(HKEY_CURRENT_USER, path);
        return key.GetDword(name, 99999);
    };
    driver.EndorserEnable = 1;
    const struct {
        const char* text;
        DWORD counter1, counter2;
    } cases[] = {{"<C4C3>", 7, 8}, {"No. <C3>", 7, 99999}, {"none", 99999, 99999}};
    for (const auto& [text, counter1, counter2] : cases) {
        driver.EndorserString = text;
        driver.DefineImprinter(7, 8);
        driver.SaveEndorserCounters();
        EXPECT_EQ(stored("Counter1"), counter1) << text;
        EXPECT_EQ(stored("Counter2"), counter2) << text;
    }
    CRegistryKey key;
    key.Create(HKEY_CURRENT_USER, path);
    key.SetDword(42, "Counter1");
    driver.EndorserString = "No. <C3>";
    driver.LoadEndorserCounters();
    EXPECT_THAT(driver.GetImprinterFormat(), HasSubstr("[042]"));
}

TEST_F(ScsiDriver, StillImageServesOnlyTheModelsThatSetscanIniAllows) {
    const auto allow = [](const char* key, const char* value) {
        WritePrivateProfileStringA("TQ7730X", key, value, "setscan.ini");
    };
    DriverDevice& device = driver.m_Device;
    EXPECT_TRUE(device.MatchSTI("orvik tq-7730x usb"));
    EXPECT_FALSE(device.MatchSTI("ORVIK TQ-7730X SCSI"));
    EXPECT_FALSE(device.MatchSTI("CAMERA"));
    allow("Sti", "0");
    allow("StiScsi", "1");
    EXPECT_FALSE(device.MatchSTI("ORVIK TQ-7730X USB"));
    EXPECT_TRUE(device.MatchSTI("ORVIK TQ-7730X SCSI"));
    allow("StiUsb", "1");
    EXPECT_TRUE(device.MatchSTI("ORVIK TQ-7730X USB"));

    platform::AddStillImageDevice({.description = "ORVIK TQ-3410 USB", .product = "TQ-3410"});
    device.Initialize(0);
    device.Open("STI - 0001");
    for (const int model : {150, 151, 152}) {
        const ModelTable table(driver.GetModelParameterTable(), model);
        EXPECT_EQ(device.Match(table.GetText(12001, ""), table.GetText(12002, ""), 36), model == 151) << model;
    }
    EXPECT_EQ(driver.m_nModelStringId, 150);
}

TEST(ScsiStart, OverStillImage) {
    platform::Reset();
    platform::Scanner& scanner = platform::AddStillImageDevice();
    WritePrivateProfileStringA("TQ7730X", "Connection", "STI - 0001", "setscan.ini");
    BexaDriver driver;
    driver.NewDriver();
    driver.StartDriver();
    EXPECT_TRUE(driver.IsStiConnection());
    EXPECT_EQ(driver.m_MaxTransferBytes, 0x100000 - 32);
    EXPECT_THAT(scanner.CommandNames(), StartsWith("INQ"));
    driver.EndDriver();
    EXPECT_THAT(platform::TheScanner().Commands(), IsEmpty());
}

constexpr char ModelMutex[] = "KOR_MUTEX_TQ7730X-Orvik TQ-7730X";

TEST(ScsiStart, LeavesTheScannerOfAnotherProgramAlone) {
    const FreshMachine machine;
    const HANDLE other = CreateMutexA(nullptr, FALSE, ModelMutex);
    LinkedDriver host;
    EXPECT_EQ(host.Send(host::Message::StartDriver), PixError::DriverBusy);
    for (const TagRegistryEntry& entry : host.Inside().m_Tags) {
        if (!entry.tag->IsInitialized() || entry.id == 0) continue;
        int value[2]{};
        host.Send(host::Message::GetLong, entry.id, value);
    }
    host.Send(host::Message::SetText, "EndorserString", "Mine");
    for (const char* const counter : {"EndorserIncStart", "ScannerPanelCounter", "ScannerTotalCounter"})
        host.SendNumber(host::Message::SetLong, IdOf(counter), 7);
    host.Send(host::Message::ScanAheadClear); // would eject the other's sheet
    LinkedDriver second;
    EXPECT_EQ(second.Send(host::Message::StartDriver), PixError::DriverBusy);
    host.End();
    EXPECT_THAT(platform::TheScanner().Commands(), Each(Field(&platform::CommandRecord::name, "INQ")))
        << "who is there may be asked";
    CloseHandle(other);
}

TEST(ScsiStart, TheScannerIsTakenUntilTheLastDriverOfAProgramHasEnded) {
    const FreshMachine machine;
    const auto isTaken = [] {
        const HANDLE mutex = CreateMutexA(nullptr, FALSE, ModelMutex);
        const bool existed = GetLastError() == ERROR_ALREADY_EXISTS;
        CloseHandle(mutex);
        return existed;
    };
    LinkedDriver first, second;
    for (LinkedDriver* const driver : {&first, &second}) EXPECT_EQ(driver->Send(host::Message::StartDriver), 0);
    first.End();
    EXPECT_TRUE(isTaken());
    second.End();
    EXPECT_FALSE(isTaken());
}

} // namespace
