// The way into the module, and how its errors read
#pragma once
#include "sdklib/module_record.h"
#include <memory>
#include <string>

extern "C" long PixMain(InstanceRecord* record, long message, long parameter1, long parameter2);
constexpr const char* GetFrameworkVersion() { return "Halvex Version DEBUG 1.0.10211.6001"; } // shown in a dialog
std::unique_ptr<SDKDriverBaseC> CreateDriver(); // of the module's model family
long FormatPixError(SDKDriverBaseC* driver, long code, std::string& text); // answers the number shown
long ShowPixError(SDKDriverBaseC* driver, long code);                      // the same in a box
