// The framework's debug log, switched on by category in setscan.ini
#pragma once
#include "KorClassLib/bytes.h"

void SDKDebugPrint(int category, const char* format, ...) __attribute__((format(printf, 2, 3)));
void SDKDebugDump(int category, const char* description, ConstBytes bytes);
