// All drivers of this process
#pragma once
#include "platform/windows.h"
#include <memory>
#include <string>

class SDK_DRIVERC;

class ListedDriver { // for as long as the driver lives
public:
    explicit ListedDriver(SDK_DRIVERC& driver);
    ListedDriver(const ListedDriver&) = delete;
    ~ListedDriver();

private:
    SDK_DRIVERC& m_Driver;
};

SDK_DRIVERC* FindDriverByTimerId(UINT timer);
// A mark for other programs, which the drivers of this one share. Null: another program has it.
std::shared_ptr<void> TakeBusyMutex(const std::string& name);
// Notes what a driver has started with. False: another driver of this process was there first.
bool TakeScanner(SDK_DRIVERC& driver, const std::string& connection);
