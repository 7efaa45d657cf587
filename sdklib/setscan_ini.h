// setscan.ini: the driver's own section, where model, connection and options stand, and the options of all drivers
#pragma once
#include <string>

class SDKDriverBaseC;

std::string ReadSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing = {});
int ReadSetscanNumber(const SDKDriverBaseC& driver, const char* key, int whenMissing);
void WriteSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& text);

bool IsSetscanOptionOn(const char* key, bool whenMissing = false); // of [Options]
