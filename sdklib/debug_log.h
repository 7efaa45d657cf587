// The framework's debug log, switched on by category in setscan.ini
#pragma once
#include "KorClassLib/bytes.h"
#include "KorClassLib/critical_section.h"
#include "KorClassLib/handle_holder.h"
#include <cstdarg>
#include <string>

// Each a bit of SDKDebug in setscan.ini
enum LogCategory {
    GeneralLog = 1,
    CommandLog = 2,
    CommandDataLog = 4,
    MessageLog = 8,
    AppLog = 16,
    ScanLog = 32,
    FilterLog = 64,
    EveryLog = -1
};

bool IsSDKDebugOn(int category); // ask before costly lines
void SDKDebugPrint(int category, const char* format, ...) __attribute__((format(printf, 2, 3)));
void SDKDebugDump(int category, const char* description, ConstBytes bytes);

// The log itself: the module has one, from its first line until it is unloaded.
class SDKDebugLog {
public:
    SDKDebugLog(); // reads setscan.ini
    ~SDKDebugLog();
    bool IsOn(int category) const { return (m_lMask & category) != 0 || m_lMask == WriteAllAtOnce; }
    void Print(int category, const char* format, ...) __attribute__((format(printf, 3, 4)));
    void PrintV(int category, const char* format, va_list arguments);
    void Dump(int category, const char* description, ConstBytes bytes);

private:
    static constexpr int WriteAllAtOnce = -2;
    void Write(const std::string& text);
    void PrintDate(const char* format);

    int m_lMask;
    unsigned m_dwStart;
    CHandleHolder m_File; // none: the debugger's output
    CCritSec m_Lock;
};
