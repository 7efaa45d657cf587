#include "driver/host_side/host_info.h"
#include "KorClassLib/shared_library.h"

namespace {
constexpr char HostLibrary[] = "korchkap.dll", PanelLibrary[] = "korpanel.dll";

std::string HostProgram() {
    char path[MAX_PATH] = "";
    GetModuleFileNameA(nullptr, path, sizeof path);
    return path;
}

// The library keeps the value for the next driver, so it stays loaded.
int TellHostLibrary(const char* function, int value) {
    const auto tell = FindFunction<int (*)(int)>(LoadSharedLibrary(HostLibrary), function);
    return tell ? tell(value) : int(GetLastError());
}
} // namespace

KorHostInfo::KorHostInfo() : HostAppInfo() {
    lSize = sizeof(HostAppInfo);
    const HMODULE library = LoadSharedLibrary(HostLibrary);
    if (const auto ask = FindFunction<int (*)(HostAppInfo*)>(library, "GetApplicationInformationA")) ask(this);
    if (library) FreeLibrary(library);
}
int KorHostInfo::SetMultiStreamApp(int value) { return TellHostLibrary("SetMultiStreamApp", value); }
int KorHostInfo::SetBatchSepApp(int value) { return TellHostLibrary("SetBatchSepApp", value); }

KorPanelLog::KorPanelLog() : m_hModule(LoadSharedLibrary(PanelLibrary)) {
    constexpr int LargestLog = 0x80000;
    const std::string program = HostProgram();
    if (const auto setFile = FindFunction<int (*)(const char*)>(m_hModule, "SetLogFileA"))
        setFile(program.c_str() + program.rfind('\\') + 1);
    if (const auto setSize = FindFunction<int (*)(int)>(m_hModule, "SetLogMaxSize")) setSize(LargestLog);
}
KorPanelLog::~KorPanelLog() {
    WriteLog(("\tout\t\tTerminate\t" + HostProgram()).c_str());
    if (m_hModule) FreeLibrary(m_hModule);
}
int KorPanelLog::WriteLog(const char* text) {
    if (!m_bEnabled) return 0;
    const auto write = FindFunction<int (*)(const char*)>(m_hModule, "WriteLogA");
    return write ? write(text) : -1;
}
int KorPanelLog::WriteHandleMessageLog(void* instance, int message, intptr_t parameter1, intptr_t parameter2,
                                       const int* result) {
    if (!m_bEnabled) return 0;
    const auto write = FindFunction<int (*)(void*, unsigned short, intptr_t, intptr_t, const int*)>(
        m_hModule, "WriteHandleMessageLog");
    return write ? write(instance, static_cast<unsigned short>(message), parameter1, parameter2, result) : -1;
}
int KorPanelLog::GetConstantString(int value, char* buffer, int size, int kind, int extra) {
    const auto ask = FindFunction<int (*)(int, char*, int, int, int)>(m_hModule, "GetConstantStringA");
    return ask ? ask(value, buffer, size, kind, extra) : -1;
}
