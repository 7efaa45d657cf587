// Reading a setting, the smallest thing that scans and hosts do all the time, against a lock that nobody else wants
#include "bench/bench.h"
#include "driver/sdk_driver.h"
#include "host/driver.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include <mutex>

namespace {

class StartedDriver {
public:
    StartedDriver() { m_Host.Start(); }
    SDK_DRIVERC& operator*() { return static_cast<SDK_DRIVERC&>(*m_Host.Record()->driver); }

private:
    host::Driver m_Host{(platform::Reset(), PixMain)};
};

void ReadOften(SDKTagBaseC& tag) {
    for (int i = 0; i < 20'000; ++i) tag.GetLong(0);
}

double Read() {
    StartedDriver driver;
    std::mutex free;
    const auto lockOften = [&] {
        for (int i = 0; i < 20'000; ++i) const std::lock_guard lock(free);
    };
    return bench::Ratio([&] { ReadOften((*driver).MaxPages); }, lockOften);
}
double SetAllDefaults() {
    StartedDriver driver;
    return bench::Ratio([&] { (*driver).TagSetDefault(0); }, [&] { ReadOften((*driver).MaxPages); });
}

[[maybe_unused]] const bool registered =
    bench::Add("settings.read", 20, Read) && bench::Add("settings.defaults", 1, SetAllDefaults);

} // namespace
