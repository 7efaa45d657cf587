// The way into the module, and how its errors read
#pragma once
#include "sdklib/dispatch/module_record.h"
#include <memory>
#include <string>

extern "C" int PixMain(InstanceRecord* record, int message, intptr_t parameter1, intptr_t parameter2);
constexpr const char* GetFrameworkVersion() { return "Halvex Version DEBUG 1.0.10211.6001"; } // shown in a dialog
std::unique_ptr<SDKDriverBaseC> CreateDriver();             // of the module's model family
std::shared_ptr<void> HoldInstance(InstanceRecord* record); // its driver is not deleted meanwhile; null: it has ended
int FormatPixError(SDKDriverBaseC* driver, int code, std::string& text); // answers the number shown
int ShowPixError(SDKDriverBaseC* driver, int code);                      // the same in a box
