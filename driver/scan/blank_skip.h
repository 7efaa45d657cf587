// Blank-page skip: both sides of each sheet are looked at, and the host gets those that are not blank
#pragma once

class SDK_DRIVERC;

void BlankSkipFunction(SDK_DRIVERC& driver, int procCode); // goes through sides and sheets until a side is to be given
void PrepareBlankSkip(SDK_DRIVERC& driver, int procCode);  // without the skip: loads the sheet, starts its scan

// The host takes one side with each scan: between two of them the scanner may hold the rest of a sheet, or all of
// a patch sheet behind its separator.
bool IsSideWaiting(SDK_DRIVERC& driver);
