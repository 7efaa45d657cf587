#include "driver/driver_list.h"
#include "driver/sdk_driver.h"
#include <algorithm>
#include <map>
#include <mutex>

namespace {
struct DriverList {
    std::mutex lock;
    std::vector<SDK_DRIVERC*> drivers;
    std::map<SDK_DRIVERC*, std::string> connections; // of those that were started
} g_Drivers;
} // namespace

ListedDriver::ListedDriver(SDK_DRIVERC& driver) : m_Driver(driver) {
    const std::lock_guard lock(g_Drivers.lock);
    g_Drivers.drivers.push_back(&driver);
}
ListedDriver::~ListedDriver() {
    const std::lock_guard lock(g_Drivers.lock);
    std::erase(g_Drivers.drivers, &m_Driver);
    g_Drivers.connections.erase(&m_Driver);
}

SDK_DRIVERC* FindDriverByTimerId(UINT timer) {
    const std::lock_guard lock(g_Drivers.lock);
    const auto found =
        std::ranges::find(g_Drivers.drivers, timer, [](SDK_DRIVERC* driver) { return driver->m_nDriverTimer; });
    return found == g_Drivers.drivers.end() ? nullptr : *found;
}
std::shared_ptr<void> TakeBusyMutex(const std::string& name) {
    static std::map<std::string, std::weak_ptr<void>> taken;
    const std::lock_guard lock(g_Drivers.lock);
    std::weak_ptr<void>& known = taken[name];
    if (std::shared_ptr<void> mutex = known.lock()) return mutex;
    const HANDLE mutex = CreateMutexA(nullptr, FALSE, name.c_str());
    const bool isOthers = GetLastError() == ERROR_ALREADY_EXISTS;
    if (!mutex) return nullptr;
    const std::shared_ptr<void> owned(mutex, CloseHandle);
    if (isOthers) return nullptr;
    known = owned;
    return owned;
}
bool TakeScanner(SDK_DRIVERC& driver, const std::string& connection) {
    const std::lock_guard lock(g_Drivers.lock);
    g_Drivers.connections.erase(&driver);
    const bool isFree =
        std::ranges::none_of(g_Drivers.connections, [&](const auto& other) { return other.second == connection; });
    g_Drivers.connections.emplace(&driver, connection);
    return isFree;
}
