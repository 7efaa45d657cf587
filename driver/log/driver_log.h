// The driver's log, switched on by WriteLog in setscan.ini, and its dumps of raw images
#pragma once
#include "KorClassLib/bytes.h"
#include <string>
#include <string_view>

enum class DriverLogMode { Off, OpenForEachLine, KeepOpen }; // WriteLog 0, 1, 2
void SetDriverLogMode(DriverLogMode mode);                   // of the whole process
void SetImageDumps(bool on);                                 // WriteImage
bool AreImageDumpsOn();

bool IsDriverLogOn();                                                                  // ask before costly lines
std::string FormatText(const char* format, ...) __attribute__((format(printf, 1, 2))); // at most 1023 bytes
void WriteDriverLog(std::string_view text); // allocates nothing while it is off
void WriteDriverLogF(const char* format, ...) __attribute__((format(printf, 1, 2))); // formats nothing while it is off
void WriteUserLogF(const char* logName, const char* format, ...) __attribute__((format(printf, 2, 3))); // always
void WriteBinaryImage(ConstBytes image, bool last, bool jpeg);           // only with WriteImage
std::string HexExcerpt(ConstBytes bytes, size_t most, size_t beginning); // "1B 00 ": of more, the beginning and 10 last
std::string LocalDateAndTime(const char* between);                       // as the user writes them
void SetThreadLogName(const char* name);                                 // a literal
void ClearThreadLogName();
