// Small helpers for texts and files
#pragma once
#include <string>

bool ToLocaleDecimal(std::string& text); // false: unchanged
bool FromLocaleDecimal(std::string& text);
void TrimLeftSpaces(std::string& text);
void TrimRightSpaces(std::string& text);
bool FileExists(const std::string& path);
constexpr int PrimaryLanguage(int languageId) { return languageId & 0x3FF; } // without its country
