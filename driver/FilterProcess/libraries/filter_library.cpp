#include "driver/FilterProcess/libraries/filter_library.h"
#include "driver/FilterProcess/step_flags.h"
#include "driver/log/driver_log.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"

namespace {
[[noreturn]] void Fail(int code, const std::string& what, DWORD error) {
    const std::string message = FormatText("%s\r\n%s\r\n(%u)", what.c_str(), SystemErrorText(error).c_str(), error);
    WriteDriverLog(message);
    MessageBoxA(nullptr, message.c_str(), nullptr, MB_OK | MB_TOPMOST);
    ThrowError(code);
}
} // namespace

std::string SystemErrorText(DWORD error) {
    char text[300] = "";
    FormatMessageA(FORMAT_MESSAGE_FROM_SYSTEM, nullptr, error, 0, text, sizeof text, nullptr);
    return text;
}

CFilterLibrary::CFilterLibrary(const char* name) : m_szName(name) {
    if (IsDriverLogOn()) SetSharedLibraryFailureCallback([](const char* text) { WriteDriverLog(text); });
    m_hModule = LoadSharedLibrary(name);
    if (!m_hModule) {
        const DWORD error = GetLastError();
        Fail(PixError::NoLibrary, FormatText("A required .DLL file, %s, was not found.", name), error);
    }
    WriteDriverLogF("LoadLibrary(\"%s\") return 0x%08zx", name, reinterpret_cast<uintptr_t>(m_hModule));
}

CFilterLibrary::~CFilterLibrary() {
    WriteDriverLogF("FreeLibrary(0x%08zx)", reinterpret_cast<uintptr_t>(m_hModule));
    FreeLibrary(m_hModule);
}

FARPROC CFilterLibrary::FindProc(const char* name, bool required) const {
    const FARPROC function = GetProcAddress(m_hModule, name);
    if (function || !required) return function;
    const DWORD error = GetLastError();
    Fail(PixError::IllegalLibrary, FormatText("Illegal library : %s (%s)", m_szName, name), error);
}

CFilter::CFilter(const char* className, const char* library)
    : m_Library(library), m_szClassName(className), m_pGetLastError(m_Library.GetProc(korip::IpGetLastError, false)) {
    if (m_szClassName) WriteDriverLogF("%s::constructor", m_szClassName);
}

CFilter::~CFilter() {
    if (m_szClassName) WriteDriverLogF("%s::destructor", m_szClassName);
}

int CFilter::Run(CImageInfo& destination, CImageInfo& source, int flags) {
    if (IsWholePage(flags)) return Process(destination, source);
    if (flags & FirstBlock) return Start(destination, source);
    return flags & LastBlock ? Finish(destination, source) : Continue(destination, source);
}

void CFilter::ThrowLibraryError() const {
    if (const int error = m_pGetLastError ? m_pGetLastError() : korip::NoError)
        ThrowError(error == korip::NoMemory ? PixError::NoMemory : PixError::Software);
}
