#include "sdklib/setscan_ini.h"
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"
#include "sdklib/driver_base.h"
#include <algorithm>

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
void WriteSetscanTexts(const SDKDriverBaseC& driver, const IniValues& texts) {
    const auto isThere = [&](const auto& text) { return ReadSetscanText(driver, text.first.c_str()) == text.second; };
    if (std::ranges::all_of(texts, isThere)) return; // each write replaces the whole file
    if (!WriteIniValues(driver.GetModuleBaseName(), texts, FILE_NAME)) ThrowError(PixError::CannotWrite);
}

bool IsSetscanOptionOn(const char* key, bool whenMissing) {
    return GetPrivateProfileIntA("Options", key, whenMissing, FILE_NAME) != 0;
}
