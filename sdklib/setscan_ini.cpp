#include "sdklib/setscan_ini.h"
#include "platform/windows.h"
#include "sdklib/driver_base.h"

static constexpr const char* FILE_NAME = "setscan.ini"; // in the Windows folder

std::string ReadSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing) {
    char text[512];
    GetPrivateProfileStringA(driver.GetModuleBaseName().c_str(), key, whenMissing.c_str(), text, sizeof text,
                             FILE_NAME);
    return text;
}
int ReadSetscanNumber(const SDKDriverBaseC& driver, const char* key, int whenMissing) {
    return static_cast<int>(GetPrivateProfileIntA(driver.GetModuleBaseName().c_str(), key, whenMissing, FILE_NAME));
}
void WriteSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& text) {
    if (ReadSetscanText(driver, key) == text) return; // each write replaces the whole file
    WritePrivateProfileStringA(driver.GetModuleBaseName().c_str(), key, text.c_str(), FILE_NAME);
}

bool IsSetscanOptionOn(const char* key, bool whenMissing) {
    return GetPrivateProfileIntA("Options", key, whenMissing, FILE_NAME) != 0;
}
