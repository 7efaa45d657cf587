// A driver that has been started with the simulated scanner at the other end
#pragma once
#include "driver/Bexa/bexa_driver.h"
#include "platform/scanner_testing.h"
#include "platform/testing.h"
#include <gmock/gmock.h>

struct StartedDriver : testing::Test {
    explicit StartedDriver(const std::string& model = "TQ-7730X") : scanner(Install(model)) {
        driver.NewDriver();
        driver.StartDriver();
        driver.EnableImageSteps(true);
        scanner.ForgetCommands();
    }
    ~StartedDriver() override { driver.EndDriver(); }

    static platform::Scanner& Install(const std::string& model) {
        platform::Reset();
        WritePrivateProfileStringA("TQ7730X", "Model", ("Orvik " + model).c_str(), "setscan.ini");
        platform::RemoveScanner({});
        return platform::AddScanner({}, model);
    }

    platform::Scanner& scanner;
    BexaDriver driver;
};
