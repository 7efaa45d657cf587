// Which ASPI this system has. Some of its versions say in another way how much one command may carry.
#pragma once
#include <string>

// A text of the file's version resource, such as "FileVersion"
bool GetFileVersionString(const std::string& file, const std::string& valueName, std::string& text);
bool GetAspiVersion(std::string& version);
unsigned GetAspiFileVersion(); // 4.60 is 0x4003C; 0: unknown
