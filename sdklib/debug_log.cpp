#include "sdklib/debug_log.h"
#include <algorithm>
#include <cctype>
#include <ctime>

static constexpr char IniFile[] = "SETSCAN.INI", Section[] = "Scanner";

static const char* NameOf(int category) {
    static constexpr struct {
        int category;
        const char* name;
    } Names[] = {
        {CommandLog, "SCSI_CMD"}, {CommandDataLog, "SCSI_DATA"}, {MessageLog, "ISIS_MSG"}, {AppLog, "SCAN_APP"},
        {ScanLog, "SCAN_THRD"},   {FilterLog, "FILT_THRD"},      {128, "TWAIN_API"},       {256, "TWAIN"},
    };
    for (const auto& known : Names)
        if (known.category == category) return known.name;
    return "UNKNOWN";
}

template <class... Values> static std::string Format(const char* format, Values... values) {
    char text[128];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

SDKDebugLog::SDKDebugLog()
    : m_lMask(static_cast<int>(GetPrivateProfileIntA(Section, "SDKDebug", 0, IniFile))), m_dwStart(GetTickCount()) {
    char path[MAX_PATH];
    if (GetPrivateProfileStringA(Section, "SDKDebugFile", "", path, sizeof path, IniFile) > 0)
        m_File.Attach(CreateFileA(path, GENERIC_WRITE, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr, CREATE_ALWAYS,
                                  FILE_ATTRIBUTE_NORMAL, nullptr));
    PrintDate("Driver loaded on %s");
}
SDKDebugLog::~SDKDebugLog() { PrintDate("Driver unloaded on %s"); }

void SDKDebugLog::PrintDate(const char* format) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    std::tm date{};
    date.tm_year = now.wYear - 1900;
    date.tm_mon = now.wMonth - 1;
    date.tm_mday = now.wDay;
    date.tm_wday = now.wDayOfWeek;
    date.tm_hour = now.wHour;
    date.tm_min = now.wMinute;
    date.tm_sec = now.wSecond;
    char text[32];
    Print(EveryLog, format, asctime_r(&date, text));
}

void SDKDebugLog::Write(const std::string& text) {
    DWORD written = 0;
    if (m_File.IsInvalid())
        OutputDebugStringA(text.c_str());
    else
        WriteFile(m_File.Get(), text.data(), text.size(), &written, nullptr);
}

void SDKDebugLog::Print(int category, const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    PrintV(category, format, arguments);
    va_end(arguments);
}
void SDKDebugLog::PrintV(int category, const char* format, va_list arguments) {
    if (!IsOn(category)) return;
    char line[260 - 2]; // room for the line's end
    std::vsnprintf(line, sizeof line, format, arguments);
    std::string text = line;
    text.erase(text.find_last_not_of("\r\n") + 1);

    const CCritSecLock lock(m_Lock);
    const unsigned elapsed = GetTickCount() - m_dwStart;
    Write(Format("%4u.%03u t%-5x %-9s ", elapsed / 1000, elapsed % 1000, GetCurrentThreadId(), NameOf(category)));
    Write(text + "\r\n");
    if (m_lMask == WriteAllAtOnce && !m_File.IsInvalid()) FlushFileBuffers(m_File.Get());
}

void SDKDebugLog::Dump(int category, const char* description, ConstBytes bytes) {
    if (!IsOn(category)) return;
    static constexpr char Rule[] = "----------------------------------------------------------\n";
    static constexpr size_t LineLength = 16;
    Print(category, "Description: %s, Len %d\n", description, static_cast<int>(bytes.size()));
    Print(category, "%s", Rule);
    const ConstBytes shown = bytes.size() > 512 ? bytes.first(64) : bytes;
    for (size_t offset = 0; offset < shown.size(); offset += LineLength) {
        std::string line = Format("%3d - ", static_cast<int>(offset)), characters;
        for (size_t i = offset; i < offset + LineLength; ++i) {
            line += i < shown.size() ? Format("%02x ", shown[i]) : "   ";
            if (i < shown.size()) characters += shown[i] < 0x20 || shown[i] > 0x7F ? '.' : static_cast<char>(shown[i]);
        }
        Print(category, "%s%s\n", line.c_str(), characters.c_str());
    }
    if (shown.size() < bytes.size()) Print(category, "      ...etc...\n");
    Print(category, "%s", Rule);
}

static SDKDebugLog& TheLog() {
    static SDKDebugLog log;
    return log;
}
bool IsSDKDebugOn(int category) { return TheLog().IsOn(category); }
void SDKDebugPrint(int category, const char* format, ...) {
    SDKDebugLog& log = TheLog();
    if (!log.IsOn(category)) return;
    va_list arguments;
    va_start(arguments, format);
    log.PrintV(category, format, arguments);
    va_end(arguments);
}
void SDKDebugDump(int category, const char* description, ConstBytes bytes) {
    TheLog().Dump(category, description, bytes);
}
