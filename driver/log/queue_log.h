// How messages between the threads read in the driver's log
#pragma once

class SDK_DRIVERC;
class SDKMsgC;
class SDKQueueC;

// Both are costly: ask IsDriverLogOn first.
void LogPutBuffer(SDK_DRIVERC& driver, const SDKQueueC& queue, const SDKMsgC* message);
void LogGetBuffer(SDK_DRIVERC& driver, const SDKQueueC& queue, const SDKMsgC* message);
