// A driver that has been started with the simulated scanner at the other end
#pragma once
#include "driver/Bexa/bexa_driver.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include "tests/linked_driver.h"
#include <gmock/gmock.h>

struct StartedDriver : testing::Test {
    explicit StartedDriver(const std::string& model = "TQ-7730X") : scanner(InstallScanner(model)) {
        driver.NewDriver();
        driver.StartDriver();
        scanner.ForgetCommands();
    }
    ~StartedDriver() override {
        driver.m_bScanning = driver.m_bInScanPages = false;
        driver.m_dwScanThreadId = 0;
        driver.FreeTagScanCopies();
        driver.EndDriver();
    }

    // From here on the test's thread is that of a scan, with settings of its own.
    void BecomeScanThread() {
        driver.m_bScanning = driver.m_bInScanPages = true;
        driver.CopyTagsForScan();
        driver.m_dwScanThreadId = GetCurrentThreadId();
    }

    platform::Scanner& scanner;
    BexaDriver driver;
};
