// The scanner's adjustment program: it borrows the scanner, and the driver waits for its end
#pragma once
#include "platform/windows.h"
#include <optional>
#include <string>

class SDK_DRIVERC;

struct MaintenanceCommand {
    std::string program, arguments;
};

// 0: it runs, and the driver is busy until it has ended. Else PixError::Software. No command: there is no such program.
int StartMaintenance(SDK_DRIVERC& driver, HWND owner, const std::optional<MaintenanceCommand>& command);
void EndMaintenanceWatch(SDK_DRIVERC& driver); // the driver ends first: the program runs on, and keeps the scanner
void ForgetMaintenanceWatch(const SDK_DRIVERC& driver); // the same of a driver that is being deleted: touches nothing
