// The prescan: the operator sees a sheet that the scanner keeps, and finds its brightness before the host gets it
#pragma once

class SDK_DRIVERC;

bool IsPrescanDue(SDK_DRIVERC& driver, int procCode); // at this step of the scan, unless the side has had it
