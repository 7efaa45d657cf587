// What settings bring about that come from a file or a preference
#pragma once
#include <string>

class SDK_DRIVERC;

void SetLoaded(SDK_DRIVERC& driver, const std::string& name, const std::string& value); // before each is stored
void SettleLoaded(SDK_DRIVERC& driver);                                                 // when all are there
