// Settings files that the host reads and writes itself
#pragma once

using WriteProfileProc = long (*)(const char* section, const char* key, const char* value, const char* file);
using ReadProfileProc = long (*)(const char* section, const char* key, const char* whenMissing, char* value, long size,
                                 const char* file);
