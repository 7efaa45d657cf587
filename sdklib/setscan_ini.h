// The driver's own section of setscan.ini, where model, connection and options stand
#pragma once
#include <string>

class SDKDriverBaseC;

std::string ReadSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing = {});
int ReadSetscanNumber(const SDKDriverBaseC& driver, const char* key, int whenMissing);
void WriteSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& text);
