// Blank-page skip: both sides of each sheet are looked at, and the host gets those that are not blank
#pragma once

class SDK_DRIVERC;

void PrepareBlankSkip(SDK_DRIVERC& driver, int procCode); // without the skip: loads the sheet, starts its scan
