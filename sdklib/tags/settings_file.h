// One setting in a settings file: a key for each of its versions, "DropOut(-1)=2"
#pragma once
#include "sdklib/tags/profile_access.h"
#include <string>

class SDKTagBaseC;

inline constexpr char LengthSuffix[] = ".Length"; // "BarType.Length" tells how many values "BarType" has
bool IsLengthKey(const char* key);
std::string TagOfKey(const std::string& key); // "BarType"

void SaveToProfile(SDKTagBaseC& tag, const WriteProfileProc& write, const char* section, const char* file);
// A version without a key keeps its value.
void RestoreFromProfile(SDKTagBaseC& tag, const ReadProfileProc& read, const char* section, const char* file);
