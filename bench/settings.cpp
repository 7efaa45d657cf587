// Reading a setting, the smallest thing that scans and hosts do all the time, against a lock that nobody else wants
#include "bench/bench.h"
#include "driver/sdk_driver.h"
#include "platform/testing.h"
#include "sdklib/driver_entry.h"
#include <mutex>

namespace {

class StartedDriver {
public:
    StartedDriver() {
        platform::Reset();
        PixMain(nullptr, 0x510, 0, reinterpret_cast<intptr_t>(&m_Creation));
        PixMain(m_Creation.instance, 0x520, 0, 0);
    }
    ~StartedDriver() { PixMain(m_Creation.instance, 0x530, 0, 0); }
    SDK_DRIVERC& operator*() { return static_cast<SDK_DRIVERC&>(*m_Creation.instance->driver); }

private:
    ModuleRecord m_Creation;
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
