// The driver's log, switched on by WriteLog in setscan.ini, and its dumps of raw images
#pragma once
#include "KorClassLib/bytes.h"
#include <string>

bool IsDriverLogOn(); // ask before costly lines
void WriteDriverLog(const std::string& text);
void WriteDriverLogF(const char* format, ...) __attribute__((format(printf, 1, 2))); // formats nothing while it is off
void WriteUserLogF(const char* logName, const char* format, ...) __attribute__((format(printf, 2, 3))); // always
void WriteBinaryImage(ConstBytes image, bool last, bool jpeg); // only with WriteImage
void SetThreadLogName(const std::string& name);
void ClearThreadLogName();
