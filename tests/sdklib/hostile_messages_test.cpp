#include "tests/hostile_host.h"
#include "tests/sdklib/test_driver.h"
#include <gmock/gmock.h>

TEST(HostileMessages, EachGetsAnAnswerOrAnErrorCode) {
    platform::Reset();
    RegisterTestModule();
    HostileHost host(20'011, {}, [](SDKDriverBaseC& newDriver) {
        auto& driver = dynamic_cast<TestDriver&>(newDriver);
        driver.AtStep([&driver, sheets = 0](const std::string& step) mutable { // the feeder runs empty now and then
            if (step == "ScanPageStart" && driver.m_bScanCancel) ThrowError(PixError::Cancelled);
            if (driver.feeder.empty() && step.starts_with("ScanPage") && ++sheets % 5 != 0)
                driver.feeder.push_back({sheets % 7, 1 + 5000 * (sheets % 3)});
        });
    });
    EXPECT_THAT(host.Send(100'000), testing::IsEmpty());
}
