// Several values of an ini file in one step: the file has all of them, or is as it was
#pragma once
#include <functional>
#include <string>
#include <utility>
#include <vector>

using IniValues = std::vector<std::pair<std::string, std::string>>; // keys and their texts

// What else stands in the section stays, but for the keys that these values replace as a whole. False: nothing was
// written.
bool WriteIniValues(const std::string& section, const IniValues& values, const char* file,
                    const std::function<bool(const std::string& key)>& isReplaced = {});
