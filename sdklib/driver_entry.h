// The way into the module, and how its errors read
#pragma once
#include "sdklib/module_record.h"
#include <memory>
#include <string>

extern "C" long PixMain(InstanceRecord* record, long message, long parameter1, long parameter2);
std::unique_ptr<SDKDriverBaseC> CreateDriver(); // of the module's model family
long FormatPixError(SDKDriverBaseC* driver, long code, std::string& text); // answers the number shown
long ShowPixError(SDKDriverBaseC* driver, long code);                      // the same in a box
