// Blank-page skip: both sides of each sheet are looked at, and the host gets those that are not blank
#pragma once

class SDK_DRIVERC;

// Goes through sides and sheets until a side is to be given. False: the settings have changed, and the next sheet is to
// be judged by them.
bool BlankSkipFunction(SDK_DRIVERC& driver, int procCode);
