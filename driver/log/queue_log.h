// How messages between the threads read in the driver's log
#pragma once
#include <string>

class FilterParameter;
class SDK_DRIVERC;
class SDKMsgC;
class SDKQueueC;

const char* GetQueueName(const SDK_DRIVERC& driver, const SDKQueueC& queue);
std::string DescribeMessage(SDK_DRIVERC& driver, const SDKMsgC* message);
void DumpCarriedRecord(const SDKMsgC& message);            // page description or imprint, a line each field
void LogImageParameters(const FilterParameter& parameter); // a line each field
