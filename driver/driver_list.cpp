#include "driver/driver_list.h"
#include "driver/sdk_driver.h"
#include <algorithm>
#include <mutex>

namespace {
struct DriverList {
    std::mutex lock;
    std::vector<SDK_DRIVERC*> drivers;
} g_Drivers;
} // namespace

ListedDriver::ListedDriver(SDK_DRIVERC& driver) : m_Driver(driver) {
    const std::lock_guard lock(g_Drivers.lock);
    g_Drivers.drivers.push_back(&driver);
}
ListedDriver::~ListedDriver() {
    const std::lock_guard lock(g_Drivers.lock);
    std::erase(g_Drivers.drivers, &m_Driver);
}

SDK_DRIVERC* GetLastDriver() {
    const std::lock_guard lock(g_Drivers.lock);
    return g_Drivers.drivers.empty() ? nullptr : g_Drivers.drivers.back();
}
SDK_DRIVERC* FindDriverByTimerId(UINT timer) {
    const std::lock_guard lock(g_Drivers.lock);
    const auto found =
        std::ranges::find(g_Drivers.drivers, timer, [](SDK_DRIVERC* driver) { return driver->m_nDriverTimer; });
    return found == g_Drivers.drivers.end() ? nullptr : *found;
}
int CountDrivers() {
    const std::lock_guard lock(g_Drivers.lock);
    return int(g_Drivers.drivers.size());
}
