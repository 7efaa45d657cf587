#include "driver/log/driver_log.h"
#include "KorClassLib/critical_section.h"
#include "KorClassLib/handle_holder.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdarg>
#include <cstdio>
#include <new>

namespace {

constexpr char LineEnd[] = "\r\n";
constexpr int OldLogs = 11;
constexpr int LinesBetweenSizeChecks = 100;
constexpr DWORD LargestLog = 0x7FFFF;

std::atomic<DriverLogMode> g_Mode = DriverLogMode::Off;
std::atomic<bool> g_bImageDumps = false;
constexpr char Unnamed[] = "unknown ";
thread_local const char* t_ThreadName = Unnamed;

std::string FormatValues(const char* format, va_list values) {
    char text[1024];
    return std::vsnprintf(text, sizeof text, format, values) < 0 ? std::string() : text;
}

// Counted on from one look at the local time, so that the lines of one second keep their order
class LogClock {
public:
    LogClock() {
        SYSTEMTIME now;
        GetLocalTime(&now);
        const std::chrono::year_month_day day{std::chrono::year(now.wYear), std::chrono::month(now.wMonth),
                                              std::chrono::day(now.wDay)};
        m_Start = std::chrono::sys_days(day) + std::chrono::hours(now.wHour) + std::chrono::minutes(now.wMinute) +
                  std::chrono::seconds(now.wSecond) + std::chrono::milliseconds(now.wMilliseconds);
        QueryPerformanceCounter(&m_StartCount);
        QueryPerformanceFrequency(&m_Frequency);
    }
    std::string Now() const {
        LARGE_INTEGER count;
        QueryPerformanceCounter(&count);
        const LONGLONG elapsed = (count.QuadPart - m_StartCount.QuadPart) * 1000 / m_Frequency.QuadPart;
        const auto now = m_Start + std::chrono::milliseconds(elapsed);
        const auto midnight = std::chrono::floor<std::chrono::days>(now);
        const std::chrono::year_month_day day(midnight);
        const std::chrono::hh_mm_ss time(now - midnight);
        char text[40];
        std::snprintf(text, sizeof text, "%04d/%02u/%02u %02d:%02d:%02d.%03d", static_cast<int>(day.year()),
                      static_cast<unsigned>(day.month()), static_cast<unsigned>(day.day()),
                      static_cast<int>(time.hours().count()), static_cast<int>(time.minutes().count()),
                      static_cast<int>(time.seconds().count()), static_cast<int>(time.subseconds().count()));
        return text;
    }

private:
    std::chrono::sys_time<std::chrono::milliseconds> m_Start;
    LARGE_INTEGER m_StartCount, m_Frequency;
};

std::string GetLineStart() {
    static const LogClock clock;
    char thread[12];
    std::snprintf(thread, sizeof thread, ":%08x", GetCurrentThreadId());
    return clock.Now() + "  [" + t_ThreadName + thread + "]  ";
}

HANDLE OpenForAppending(const std::string& path) {
    const HANDLE file =
        CreateFileA(path.c_str(), GENERIC_WRITE, FILE_SHARE_READ, nullptr, OPEN_ALWAYS, FILE_ATTRIBUTE_NORMAL, nullptr);
    if (file != INVALID_HANDLE_VALUE) SetFilePointer(file, 0, nullptr, FILE_END);
    return file;
}

void Append(const CHandleHolder& file, const void* data, size_t size) { // a line that cannot be written is lost
    DWORD written = 0;
    if (!file.IsInvalid()) WriteFile(file.Get(), data, static_cast<DWORD>(size), &written, nullptr);
}

class DriverLog {
public:
    void Write(const std::string& text) {
        const DriverLogMode mode = g_Mode;
        const std::string folder = GetTempFolder();
        if (mode == DriverLogMode::Off || folder.empty()) return;
        const CCritSecLock lock(m_Lock);
        const std::string path = folder + "Bexa_Driver";
        if (NeedsRotation(mode, path + ".LOG")) Rotate(path);
        if (mode == DriverLogMode::OpenForEachLine || m_File.IsInvalid()) {
            m_File.Close();
            m_File.Attach(OpenForAppending(path + ".LOG"));
        }
        const std::string line = (text.empty() ? text : GetLineStart() + text) + LineEnd;
        Append(m_File, line.data(), line.size());
        if (mode == DriverLogMode::OpenForEachLine) m_File.Close();
    }
    void Close() {
        const CCritSecLock lock(m_Lock);
        g_Mode = DriverLogMode::Off;
        m_File.Close();
    }

private:
    bool NeedsRotation(DriverLogMode mode, const std::string& path) {
        ++m_nLines;
        if (mode == DriverLogMode::KeepOpen) return m_File.IsInvalid();
        if (m_nLines <= LinesBetweenSizeChecks) return false;
        m_nLines = 0;
        const CHandleHolder file(CreateFileA(path.c_str(), GENERIC_READ, FILE_SHARE_READ | FILE_SHARE_WRITE, nullptr,
                                             OPEN_EXISTING, FILE_ATTRIBUTE_NORMAL, nullptr));
        const DWORD size = file.IsInvalid() ? 0 : GetFileSize(file.Get(), nullptr);
        return size != INVALID_FILE_SIZE && size > LargestLog;
    }
    void Rotate(const std::string& path) {
        m_nLines = 0;
        const auto old = [&](int number) { return path + std::to_string(number) + ".LOG"; };
        DeleteFileA(old(OldLogs - 1).c_str());
        for (int number = OldLogs - 1; number > 0; --number) MoveFileA(old(number - 1).c_str(), old(number).c_str());
        MoveFileA((path + ".LOG").c_str(), old(0).c_str());
    }

    CCritSec m_Lock;
    CHandleHolder m_File;
    int m_nLines = 0;
};

// Threads may write until the process ends, so the log is never destroyed. It lies in the module's own memory, and
// leaves nothing behind when that is unloaded.
DriverLog& GetDriverLog() {
    static union Lasting {
        Lasting() : log() {}
        ~Lasting() { log.Close(); }
        DriverLog log;
    } lasting;
    return lasting.log;
}

std::string GetUserLogFolder() {
    const std::string folder = GetUserFolderPath("Driver");
    return folder.empty() ? GetTempFolder() : folder;
}

// Errors of the framework and of the settings are ordinary answers: only the driver's own are traced.
void WriteThrowLine(int code, const std::source_location& where) {
    std::string_view source = where.file_name(); // its place in the project; compiler caches put "../" before it
    source.remove_prefix(std::min(source.find_first_not_of("./"), source.size()));
    if (!source.starts_with("driver/") || source.starts_with("driver/tagdefs/")) return;
    WriteDriverLogF("%s(%u) : throw %d", source.substr(source.rfind('/') + 1).data(),
                    static_cast<unsigned>(where.line()), code);
}

} // namespace

std::string FormatText(const char* format, ...) {
    va_list values;
    va_start(values, format);
    const std::string text = FormatValues(format, values);
    va_end(values);
    return text;
}

void SetDriverLogMode(DriverLogMode mode) {
    g_Mode = mode;
    SetThrowLog(mode == DriverLogMode::Off ? nullptr : WriteThrowLine);
}
void SetImageDumps(bool on) { g_bImageDumps = on; }
bool AreImageDumpsOn() { return g_bImageDumps; }
bool IsDriverLogOn() { return g_Mode != DriverLogMode::Off; }

void WriteDriverLog(std::string_view text) {
    try {
        if (IsDriverLogOn()) GetDriverLog().Write(std::string(text));
    } catch (const std::bad_alloc&) { // a line is not worth a page
    }
}

void WriteDriverLogF(const char* format, ...) {
    if (!IsDriverLogOn()) return;
    va_list values;
    va_start(values, format);
    try {
        GetDriverLog().Write(FormatValues(format, values));
    } catch (const std::bad_alloc&) { // the line is lost: destructors and the ends of threads write too
    }
    va_end(values);
}

std::string LocalDateAndTime(const char* between) {
    SYSTEMTIME now;
    GetLocalTime(&now);
    char date[80] = "", time[80] = "";
    GetDateFormatA(LOCALE_USER_DEFAULT, DATE_SHORTDATE, &now, nullptr, date, sizeof date);
    GetTimeFormatA(LOCALE_USER_DEFAULT, LOCALE_NOUSEROVERRIDE, &now, nullptr, time, sizeof time);
    return std::string(date) + between + time;
}

void WriteUserLogF(const char* logName, const char* format, ...) {
    va_list values;
    va_start(values, format);
    const std::string line = LocalDateAndTime("  ") + "  " + FormatValues(format, values) + LineEnd;
    va_end(values);
    static CCritSec lock;
    const CCritSecLock guard(lock);
    Append(CHandleHolder(OpenForAppending(GetUserLogFolder() + logName + ".LOG")), line.data(), line.size());
}

void WriteBinaryImage(ConstBytes image, bool last, bool jpeg) {
    if (!g_bImageDumps) return;
    thread_local std::string path; // of the dump that this scan has not finished
    if (const std::string folder = GetTempFolder(); path.empty() && !folder.empty()) {
        char name[MAX_PATH] = "";
        if (GetTempFileNameA(folder.c_str(), "Img", 0, name)) {
            DeleteFileA(name);
            path = jpeg ? std::string(name) + ".jpg" : name;
            if (!jpeg) WriteDriverLogF("WriteBinaryImage save to %s", name);
        }
    }
    if (path.empty()) return;
    Append(CHandleHolder(OpenForAppending(path)), image.data(), image.size());
    if (!last) return;
    WriteDriverLogF("WriteBinaryImage close %s", path.c_str());
    path.clear();
}

std::string HexExcerpt(ConstBytes bytes, size_t most, size_t beginning) {
    constexpr size_t End = 10;
    constexpr char Digits[] = "0123456789ABCDEF";
    if (bytes.size() > most)
        return HexExcerpt(bytes.first(beginning), most, 0) + "... " + HexExcerpt(bytes.last(End), most, 0);
    std::string text;
    for (const unsigned char byte : bytes) {
        text += Digits[byte >> 4];
        text += Digits[byte & 15];
        text += ' ';
    }
    return text;
}

void SetThreadLogName(const char* name) { t_ThreadName = name; }
void ClearThreadLogName() { t_ThreadName = Unnamed; }
