#include "driver/host_info.h"
#include "KorClassLib/shared_library.h"

namespace {
constexpr char HostLibrary[] = "korchkap.dll", PanelLibrary[] = "korpanel.dll";

std::string HostProgram() {
    char path[MAX_PATH] = "";
    GetModuleFileNameA(nullptr, path, sizeof path);
    return path;
}

// The library keeps the value for the next driver, so it stays loaded.
long TellHostLibrary(const char* function, long value) {
    const auto tell = FindFunction<long (*)(long)>(LoadSharedLibrary(HostLibrary), function);
    return tell ? tell(value) : long(GetLastError());
}
} // namespace

KorHostInfo::KorHostInfo() : HostAppInfo() {
    lSize = sizeof(HostAppInfo);
    const HMODULE library = LoadSharedLibrary(HostLibrary);
    if (const auto ask = FindFunction<long (*)(HostAppInfo*)>(library, "GetApplicationInformationA")) ask(this);
    if (library) FreeLibrary(library);
}
long KorHostInfo::SetMultiStreamApp(long value) { return TellHostLibrary("SetMultiStreamApp", value); }
long KorHostInfo::SetBatchSepApp(long value) { return TellHostLibrary("SetBatchSepApp", value); }

KorPanelLog::KorPanelLog() : m_hModule(LoadSharedLibrary(PanelLibrary)) {
    constexpr long LargestLog = 0x80000;
    const std::string program = HostProgram();
    if (const auto setFile = FindFunction<long (*)(const char*)>(m_hModule, "SetLogFileA"))
        setFile(program.c_str() + program.rfind('\\') + 1);
    if (const auto setSize = FindFunction<long (*)(long)>(m_hModule, "SetLogMaxSize")) setSize(LargestLog);
}
KorPanelLog::~KorPanelLog() {
    WriteLog(("\tout\t\tTerminate\t" + HostProgram()).c_str());
    if (m_hModule) FreeLibrary(m_hModule);
}
long KorPanelLog::WriteLog(const char* text) {
    if (!m_bEnabled) return 0;
    const auto write = FindFunction<long (*)(const char*)>(m_hModule, "WriteLogA");
    return write ? write(text) : -1;
}
long KorPanelLog::WriteHandleMessageLog(void* instance, long message, long parameter1, long parameter2,
                                        const long* result) {
    if (!m_bEnabled) return 0;
    const auto write =
        FindFunction<long (*)(void*, unsigned short, long, long, const long*)>(m_hModule, "WriteHandleMessageLog");
    return write ? write(instance, static_cast<unsigned short>(message), parameter1, parameter2, result) : -1;
}
long KorPanelLog::GetConstantString(long value, char* buffer, long size, long kind, long extra) {
    const auto ask = FindFunction<long (*)(long, char*, long, long, long)>(m_hModule, "GetConstantStringA");
    return ask ? ask(value, buffer, size, kind, extra) : -1;
}
