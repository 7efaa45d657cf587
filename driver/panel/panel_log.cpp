#include "driver/panel/panel_log.h"
#include "KorClassLib/optional_library.h"
#include "platform/makers/korpanel.h"

struct KorPanelLog::Library {
    OptionalLibrary library{korpanel::FileName};
    OptionalImport<korpanel::SetLogFileA> SetLogFile{library};
    OptionalImport<korpanel::GetLogFileA> GetLogFile{library};
    OptionalImport<korpanel::SetLogMaxSize> SetLogMaxSize{library};
    OptionalImport<korpanel::GetLogMaxSize, -1> GetLogMaxSize{library};
    OptionalImport<korpanel::WriteMemoryLog> WriteMemoryLog{library};
    OptionalImport<korpanel::WriteLogA> WriteLog{library};
    OptionalImport<korpanel::WriteHandleMessageLog> WriteHandleMessageLog{library};
    OptionalImport<korpanel::GetConstantStringA, -1> GetConstantStringA{library};

    std::string GetConstantString(int value, korpanel::ConstantKind kind) const {
        char name[256] = "";
        return GetConstantStringA(value, name, int{sizeof name - 1}, kind, 0) < 0 ? "" : name;
    }
};

KorPanelLog::KorPanelLog() : m_pLibrary(std::make_unique<Library>()) {
    constexpr int LargestLog = 0x80000;
    const std::string program = GetModulePath(nullptr);
    SetLogFile(program.substr(program.rfind('\\') + 1));
    SetLogMaxSize(LargestLog);
}
KorPanelLog::~KorPanelLog() {
    if (m_bEnabled) WriteLog(("\tout\t\tTerminate\t" + GetModulePath(nullptr)).c_str());
}

void KorPanelLog::SetLogFile(const std::string& name) { m_pLibrary->SetLogFile(name.c_str()); }
std::string KorPanelLog::GetLogFile() const {
    char name[MAX_PATH] = "";
    m_pLibrary->GetLogFile(name, int{sizeof name - 1});
    return name;
}
void KorPanelLog::SetLogMaxSize(int bytes) { m_pLibrary->SetLogMaxSize(bytes); }
int KorPanelLog::GetLogMaxSize() const { return m_pLibrary->GetLogMaxSize(); }

void KorPanelLog::Enable() {
    m_bEnabled = true;
    WriteLog(nullptr); // parts this run from the one before
}
void KorPanelLog::WriteLog(const char* text) {
    if (m_bEnabled) m_pLibrary->WriteLog(text);
}
void KorPanelLog::WriteMemoryLog(ConstBytes bytes) {
    if (m_bEnabled) m_pLibrary->WriteMemoryLog(bytes.data(), int(bytes.size()));
}
void KorPanelLog::WriteHandleMessageLog(void* instance, int message, intptr_t parameter1, intptr_t parameter2,
                                        const int* result) {
    if (m_bEnabled) m_pLibrary->WriteHandleMessageLog(instance, WORD(message), parameter1, parameter2, result);
}
std::string KorPanelLog::GetTagName(int id) const { return m_pLibrary->GetConstantString(id, korpanel::TagName); }
std::string KorPanelLog::GetErrorName(int code) const {
    return m_pLibrary->GetConstantString(code, korpanel::ErrorName);
}
