// All drivers of this process
#pragma once
#include "platform/windows.h"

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
