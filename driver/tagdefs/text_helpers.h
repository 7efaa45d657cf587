// Small helpers for texts and files
#pragma once
#include <string>

bool ToLocaleDecimal(std::string& text); // false: unchanged
bool FromLocaleDecimal(std::string& text);
void TrimLeftSpaces(std::string& text);
void TrimRightSpaces(std::string& text);
const char* MbsRChr(const char* text, char character); // the last one that is no half of a two-byte character, or null
bool FileExists(const std::string& path);
constexpr int PrimaryLanguage(int languageId) { return languageId & 0x3FF; } // without its country
