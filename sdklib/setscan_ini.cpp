#include "sdklib/setscan_ini.h"
#include "platform/windows.h"
#include "sdklib/driver_base.h"
#include <algorithm>

static constexpr const char* FILE_NAME = "setscan.ini"; // in the Windows folder

std::optional<std::string> UnkeptTexts::Find(const std::string& key) const {
    const std::lock_guard lock(m_Lock);
    const auto found = std::ranges::find(m_Texts, key, &IniValues::value_type::first);
    return found == m_Texts.end() ? std::nullopt : std::optional(found->second);
}
void UnkeptTexts::Note(const IniValues& texts, bool areKept) {
    const std::lock_guard lock(m_Lock);
    for (const auto& text : texts) {
        std::erase_if(m_Texts, [&](const auto& earlier) { return earlier.first == text.first; });
        if (!areKept) m_Texts.push_back(text);
    }
}

static std::string ReadFromFile(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing) {
    char text[512];
    GetPrivateProfileStringA(driver.GetModuleBaseName().c_str(), key, whenMissing.c_str(), text, sizeof text,
                             FILE_NAME);
    return text;
}
std::string ReadSetscanText(const SDKDriverBaseC& driver, const char* key, const std::string& whenMissing) {
    const std::optional<std::string> unkept = driver.m_UnkeptTexts.Find(key);
    return unkept ? *unkept : ReadFromFile(driver, key, whenMissing);
}
int ReadSetscanNumber(const SDKDriverBaseC& driver, const char* key, int whenMissing) {
    return static_cast<int>(GetPrivateProfileIntA(driver.GetModuleBaseName().c_str(), key, whenMissing, FILE_NAME));
}
void WriteSetscanTexts(SDKDriverBaseC& driver, const IniValues& texts) {
    const auto isThere = [&](const auto& text) { return ReadFromFile(driver, text.first.c_str(), "") == text.second; };
    const bool areKept = std::ranges::all_of(texts, isThere) || // each write replaces the whole file
                         WriteIniValues(driver.GetModuleBaseName(), texts, FILE_NAME);
    driver.m_UnkeptTexts.Note(texts, areKept);
    if (!areKept) ThrowError(PixError::CannotWrite);
}

bool IsSetscanOptionOn(const char* key, bool whenMissing) {
    return GetPrivateProfileIntA("Options", key, whenMissing, FILE_NAME) != 0;
}
