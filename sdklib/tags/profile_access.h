// How settings files are written and read: by the host's own functions, or by the framework for setscan.ini.
// Either answers an error as a negative number.
#pragma once
#include <functional>

using WriteProfileProc = std::function<int(const char* section, const char* key, const char* value, const char* file)>;
using ReadProfileProc = std::function<int(const char* section, const char* key, const char* whenMissing, char* value,
                                          int size, const char* file)>; // answers the count of characters
