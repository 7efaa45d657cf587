// setscan.ini: the driver's own section, where model, connection and options stand, and the options of all drivers
#pragma once
#include "sdklib/ini_section.h"

class SDKDriverBaseC;

std::string ReadSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing = {});
int ReadSetscanNumber(const SDKDriverBaseC& driver, const char* key, int whenMissing);
void WriteSetscanTexts(const SDKDriverBaseC& driver, const IniValues& texts); // all or none: PixError::CannotWrite

bool IsSetscanOptionOn(const char* key, bool whenMissing = false); // of [Options]
