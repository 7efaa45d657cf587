#include "driver/FilterProcess/libraries/filter_library.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"

namespace {
std::string SystemText(DWORD error) {
    char text[300] = "";
    FormatMessageA(FORMAT_MESSAGE_FROM_SYSTEM, nullptr, error, 0, text, sizeof text, nullptr);
    return text;
}
[[noreturn]] void Fail(int code, const std::string& message) {
    WriteDriverLog(message);
    MessageBoxA(nullptr, message.c_str(), nullptr, MB_OK | MB_TOPMOST);
    ThrowError(code);
}
} // namespace

CFilterLibrary::~CFilterLibrary() {
    if (!m_hModule) return;
    WriteDriverLogF("FreeLibrary(0x%p)", static_cast<void*>(m_hModule));
    FreeLibrary(m_hModule);
}

void CFilterLibrary::Load(const std::string& name) {
    if (m_hModule) return;
    m_szName = name;
    if (IsDriverLogOn()) SetSharedLibraryFailureCallback([](const char* text) { WriteDriverLog(text); });
    m_hModule = LoadSharedLibrary(name);
    if (!m_hModule) {
        const DWORD error = GetLastError();
        Fail(PixError::NoLibrary, FormatText("A required .DLL file, %s, was not found.\r\n%s\r\n(%u)", name.c_str(),
                                             SystemText(error).c_str(), error));
    }
    WriteDriverLogF("LoadLibrary(\"%s\") return 0x%p", name.c_str(), static_cast<void*>(m_hModule));
}

FARPROC CFilterLibrary::FindProc(const char* name, bool required) const {
    if (!m_hModule) ThrowError(PixError::Unknown);
    const FARPROC function = GetProcAddress(m_hModule, name);
    if (function || !required) return function;
    const DWORD error = GetLastError();
    Fail(PixError::IllegalLibrary, FormatText("Illegal library : %s (%s)\r\n%s\r\n(%u)", m_szName.c_str(), name,
                                              SystemText(error).c_str(), error));
}

CImageInfo* CFilterRequest::GetFilterImage(CFilterParams* requests, CImageInfo* page) const {
    CPageParamEntry* const entry = requests ? requests->FindTag(GetTagId()) : nullptr;
    CImageInfo* const own = entry ? entry->GetParam().pPage : nullptr;
    return own ? own : page;
}

CFilter::CFilter(const std::string& library) {
    m_Library.Load(library);
    m_pGetLastError = m_Library.GetProc<int (*)()>("IpGetLastError", false);
}

void CFilter::ThrowLibraryError() const {
    constexpr int NoMemory = 8;
    if (const int error = m_pGetLastError ? m_pGetLastError() : 0)
        ThrowError(error == NoMemory ? PixError::NoMemory : PixError::Software);
}
