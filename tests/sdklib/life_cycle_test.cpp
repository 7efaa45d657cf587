#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {
void Configure(const char* model, const char* connection) {
    WritePrivateProfileStringA("TQ7730X", "Model", model, "setscan.ini");
    WritePrivateProfileStringA("TQ7730X", "Connection", connection, "setscan.ini");
}
std::string ScannerId(TestHost& host) { return host.driver->FindTag(IdOf("ScannerID")).GetAscii(); }

// The list of the scanners that were found
class FoundScanners : public TestTag<SDKTagAsciiC> {
public:
    FoundScanners(SDKDriverBaseC& driver, std::vector<const char*> names)
        : TestTag(driver, "Config_1", IdOf("Config_1"), {}), m_Names(std::move(names)) {
        driver.m_Tags.insert(driver.m_Tags.begin(), driver.m_Tags.back()); // before the one of the test driver
        driver.m_Tags.pop_back();
        Initialize();
        driver.m_Tags.front().id = IdOf("Config_1");
    }
    void Write(int, const std::string& text) override {
        const size_t on = text.rfind(" on ");
        Configure(text.substr(0, on).c_str(), text.substr(on + 4).c_str());
    }

protected:
    Choice OwnChoice() override {
        std::vector<SDKChoiceAsciiEntryC> found;
        for (const char* name : m_Names) found.push_back({name});
        return Texts(found, found[0].text);
    }

private:
    const std::vector<const char*> m_Names;
};
} // namespace

TEST(LifeCycle, StartsTheScannerThatIsConfigured) {
    TestHost host(TestHost::Later);
    Configure("ORVIK tq-3410", "SCSI 5");
    std::string inquiry;
    host.driver->device.matches = [&](const std::string& connection, const std::string& expected) {
        inquiry = expected;
        return connection == "SCSI 5";
    };
    EXPECT_FALSE(host.driver->m_bDriverStarted);
    EXPECT_EQ(host.Send(Message::StartDriver), 0);
    EXPECT_TRUE(host.driver->m_bDriverStarted);
    EXPECT_EQ(host.driver->m_nModelStringId, 151);
    EXPECT_EQ(inquiry.substr(0, 8), "06000202");
    EXPECT_THAT(host.driver->device.timeouts, ElementsAre(1000, 30'000));
    EXPECT_TRUE(host.driver->m_bWindowsSwitchable);
    EXPECT_EQ(host.driver->m_pTag1294, &host.driver->FindTag(IdOf("PageSize")));
    EXPECT_TRUE(platform::Boxes().empty());
}

TEST(LifeCycle, WithoutAScannerTheUserIsAskedOnce) {
    const struct {
        const char* model;
        const char* connection;
        int openError;
        bool matches;
    } cases[] = {
        {"", "SCSI 3", 0, true},
        {"Orvik TQ-7730X", "", 0, true},
        {"Orvik TQ-9999", "SCSI 3", 0, true},
        {"Orvik TQ-7730X", "SCSI 3", PixError::NoScanner, true},
        {"Orvik TQ-7730X", "SCSI 3", 0, false},
    };
    for (const auto& [model, connection, openError, matches] : cases) {
        TestHost host(TestHost::Later);
        Configure(model, connection);
        host.driver->device.openError = openError;
        host.driver->device.matches = [=](auto&&...) { return matches; };
        int dialogs = 0;
        for (int i = 0; i < 2; ++i) platform::UseDialog([&](HWND) { ++dialogs; });
        EXPECT_EQ(host.Send(Message::StartDriver), Packed(PixError::NoScanner)) << model << connection;
        EXPECT_EQ(dialogs, 1);
        EXPECT_EQ(host.driver->device.connection, "");
        EXPECT_EQ(host.Send(Message::StartPage), Packed(PixError::Software)) << "no page without a scanner";

        host.driver->device.openError = 0;
        host.driver->device.matches = [](auto&&...) { return true; };
        Configure("Orvik TQ-7730X", "SCSI 3");
        EXPECT_EQ(host.Send(Message::StartDriver), 0) << "a later start may succeed";
    }
}

TEST(LifeCycle, TheOnlyScannerNeedsNoChoice) {
    const struct {
        std::vector<const char*> found;
        int result;
        const char* model;
    } cases[] = {
        {{"Orvik TQ-5520 on SCSI 2"}, 0, "Orvik TQ-5520"},
        {{"Orvik TQ-5520 on SCSI 2", "Orvik TQ-3410 on SCSI 4"}, Packed(PixError::NoScanner), ""},
        {{"Keine gefunden"}, Packed(PixError::NoScanner), ""},
    };
    for (const auto& [found, result, model] : cases) {
        TestHost host(TestHost::Later);
        platform::AddTranslation("No Devices Found", "Keine gefunden");
        Configure("", "");
        FoundScanners list(*host.driver, found);
        EXPECT_EQ(host.Send(Message::StartDriver), result) << found[0];
        EXPECT_EQ(ScannerId(host), model);
        EXPECT_EQ(host.driver->m_DeviceList.useConfigured, result == 0);
    }
}

TEST(LifeCycle, AThresholderIsUsedWhereTheModelAsksForIt) {
    static int closed;
    closed = 0;
    static constexpr auto success = [](auto...) -> int { return 0; };
    const auto install = [] {
        platform::InstallLibrary(
            {"THR.DLL",
             platform::SystemFolder,
             {{"ThrVerLen", platform::Export(+[](int* length) -> int { return *length = 3, 0; })},
              {"ThrVerCopy", platform::Export(+[](char* text) -> int { return lstrcpyA(text, "2.0"), 0; })},
              {"ThrEnum", platform::Export(+[](int* count) -> int { return *count = 3, 0; })},
              {"ThrPropNum",
               platform::Export(+[](int i, ThresholderProperty* p) -> int { return p->m_dwKind = i + 1, 0; })},
              {"ThrPropHndl",
               platform::Export(+[](OpenThresholder*, ThresholderProperty*) -> int { return success(); })},
              {"ThrOpen", platform::Export(+[](OpenThresholder*, unsigned) -> int { return success(); })},
              {"ThrClose", platform::Export(+[](OpenThresholder*) -> int { return ++closed, 0; })},
              {"ThrInit", platform::Export(+[]() -> int { return 0; })},
              {"ThrDeInit", platform::Export(+[]() -> int { return 0; })}}});
    };
    platform::Reset();
    SDKThresholderC thresholder;
    LoadThresholder(thresholder);
    EXPECT_EQ(thresholder.m_hModule, nullptr);
    install();
    platform::RemoveExport("THR.DLL", "ThrPropHndl");
    LoadThresholder(thresholder);
    EXPECT_EQ(thresholder.m_hModule, nullptr);
    EXPECT_EQ(thresholder.m_szVersion, "Thresholder Not Used");
    install();
    LoadThresholder(thresholder);
    EXPECT_THAT(thresholder.m_aModes, ElementsAre(4, 5, 3));
    EXPECT_EQ(thresholder.m_szVersion, "2.0");
    ReleaseThresholder(thresholder);
    EXPECT_EQ(closed, 1);
    EXPECT_EQ(thresholder.m_hModule, nullptr);
}
