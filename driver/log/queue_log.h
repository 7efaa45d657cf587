// How messages between the threads read in the driver's log
#pragma once

class FilterParameter;
class SDK_DRIVERC;
class SDKMsgC;
class SDKQueueC;

// All are costly: ask IsDriverLogOn first.
void LogPutBuffer(SDK_DRIVERC& driver, const SDKQueueC& queue, const SDKMsgC* message);
void LogGetBuffer(SDK_DRIVERC& driver, const SDKQueueC& queue, const SDKMsgC* message);
void LogImageParameters(const FilterParameter& parameter); // a line each field
