// All drivers of this process
#pragma once
#include "platform/windows.h"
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

SDK_DRIVERC* GetLastDriver(); // null: none
SDK_DRIVERC* FindDriverByTimerId(UINT timer);
int CountDrivers();
// Notes what a driver has started with. False: another driver of this process was there first.
bool TakeScanner(SDK_DRIVERC& driver, const std::string& connection);
