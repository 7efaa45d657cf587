// The family's start and its operator panel
#include "tests/driver/started_driver.h"

using namespace testing;

namespace {
struct BexaPanel : StartedDriver {
    BexaPanel() { platform::FreezeClock(); }
};

TEST_F(BexaPanel, StatusIsReadOnceASecond) {
    scanner.HoldKeys({.start = true, .newFile = true});
    platform::Advance(1000);
    EXPECT_EQ(driver.GetScannerStatus(0), PanelStart | PanelSeparation);
    scanner.HoldKeys({.stop = true});
    platform::Advance(999);
    EXPECT_EQ(driver.GetScannerStatus(0), PanelStart | PanelSeparation);
    platform::Advance(1);
    EXPECT_EQ(driver.GetScannerStatus(0), PanelStop);
    EXPECT_EQ(scanner.CommandNames(), "PANEL, PANEL");

    platform::Advance(1000);
    scanner.SetFault({"PANEL", {3, 0x3A, 0}});
    EXPECT_EQ(driver.GetScannerStatus(0), 0); // no paper
}

// Whichever command reads it: the scanner tells a key once.
TEST_F(BexaPanel, EachPressIsToldOnce) {
    const std::function<void()> readers[] = {[&] { driver.GetReadPanel(); }, [&] { driver.ExchangePanelValue(0); },
                                             [&] { driver.GetScannerStatus(0); }};
    for (const auto& read : readers) {
        platform::Advance(1000);
        scanner.PressKeys({.start = true, .stop = true});
        read();
        EXPECT_EQ(int(driver.ScannerButton), 3);
        EXPECT_EQ(int(driver.ScannerButton), 0);
    }
}

TEST_F(BexaPanel, MultiFeedKeyIsASetting) {
    scanner.HoldKeys({.manualFeed = true});
    scanner.SetFault({"PANEL", {0xB, 0x80, 0}});
    for (const int value : {0, 1}) { // the first reading fails, and the setting stays
        driver.ScanReadPanel();
        EXPECT_EQ(int(driver.NotSeparateButton), value);
    }
}

TEST_F(BexaPanel, WaitsForAScannerThatIsNotReady) {
    const auto ask = [&](int times) {
        scanner.SetNotReady(times);
        const DWORD start = GetTickCount();
        const int answer = driver.TestUnitReadyWait();
        return std::pair(answer, GetTickCount() - start);
    };
    EXPECT_EQ(ask(1), std::pair(0, 100u));
    EXPECT_EQ(ask(4), std::pair(PixError::NotReady, 1500u));
}

TEST_F(BexaPanel, OperatorMayDenyThePaper) {
    WritePrivateProfileStringA("TQ7730X", "ObjectPosition", "1", "setscan.ini");
    scanner.AddSheet();
    EXPECT_THROW(driver.ObjectPosition(SheetMove::Load), int); // an unanswered box says no
    driver.AllReset(bScan, 0);
    driver.ObjectPosition(SheetMove::Load); // nobody is asked during a scan
    EXPECT_THAT(platform::Boxes(), SizeIs(1));
}

TEST(BexaStart, WithoutItsOptionsTheScannerHasNoImprinter) {
    for (const bool answers : {true, false}) {
        platform::Scanner& scanner = InstallScanner("TQ-3410");
        if (!answers) scanner.SetFault({"PANEL W", {0xB, 0x80, 0}});
        BexaDriver driver;
        driver.NewDriver();
        driver.StartDriver();
        EXPECT_EQ(driver.EndorserPrintType.IsEnabled(), answers);
        EXPECT_FALSE(driver.m_bDropOutPerWindow);
        driver.EndDriver();
    }
}
} // namespace
