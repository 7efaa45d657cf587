#include "driver/host_side/host_info.h"
#include "KorClassLib/optional_library.h"
#include "platform/makers/korpanel.h"

namespace {
// The library keeps the value for the next driver, so it stays loaded.
int TellHostLibrary(ExportName<int(int)> function, int value) {
    const auto tell = FindFunction<int (*)(int)>(LoadSharedLibrary(korchkap::FileName), function.name);
    return tell ? tell(value) : int(GetLastError());
}
} // namespace

KorHostInfo::KorHostInfo() : HostAppInfo() {
    lSize = sizeof(HostAppInfo);
    const OptionalLibrary library(korchkap::FileName);
    if (const auto ask = library.Find(korchkap::GetApplicationInformationA)) ask(this);
}
int KorHostInfo::SetMultiStreamApp(int value) { return TellHostLibrary(korchkap::SetMultiStreamApp, value); }
int KorHostInfo::SetBatchSepApp(int value) { return TellHostLibrary(korchkap::SetBatchSepApp, value); }

struct KorPanelLog::Library {
    OptionalLibrary library{korpanel::FileName};
    OptionalImport<korpanel::SetLogFileA> SetLogFile{library};
    OptionalImport<korpanel::SetLogMaxSize> SetLogMaxSize{library};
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
    m_pLibrary->SetLogFile(program.substr(program.rfind('\\') + 1).c_str());
    m_pLibrary->SetLogMaxSize(LargestLog);
}
KorPanelLog::~KorPanelLog() {
    if (m_bEnabled) m_pLibrary->WriteLog(("\tout\t\tTerminate\t" + GetModulePath(nullptr)).c_str());
}

void KorPanelLog::Enable() {
    m_bEnabled = true;
    m_pLibrary->WriteLog(nullptr); // an empty line parts this run from the one before
}
void KorPanelLog::WriteHandleMessageLog(void* instance, int message, intptr_t parameter1, intptr_t parameter2,
                                        const int* result) {
    if (m_bEnabled) m_pLibrary->WriteHandleMessageLog(instance, WORD(message), parameter1, parameter2, result);
}
std::string KorPanelLog::GetTagName(int id) const { return m_pLibrary->GetConstantString(id, korpanel::TagName); }
std::string KorPanelLog::GetErrorName(int code) const {
    return m_pLibrary->GetConstantString(code, korpanel::ErrorName);
}
