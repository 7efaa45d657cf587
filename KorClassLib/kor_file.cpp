#include "KorClassLib/kor_file.h"
#include "KorClassLib/byte_helpers.h"
#include <vector>

std::string CKorFile::GetDirectory() const {
    const char* const last = StrRChrMB(m_Path.c_str(), '\\');
    return last ? m_Path.substr(0, last - m_Path.c_str()) : std::string();
}

HANDLE CKorFile::Open(const char* path) {
    if (path) SetPath(path);
    return DoOpen();
}

HANDLE CKorFile::DoOpen() {
    if (m_dwAccess & GENERIC_WRITE) CreateDirectoryA(GetDirectory().c_str(), nullptr);
    m_hFile.Attach(INVALID_HANDLE_VALUE); // it may be the same file
    m_hFile.Attach(CreateFileA(m_Path.c_str(), m_dwAccess, FILE_SHARE_READ, nullptr, m_dwDisposition,
                               FILE_ATTRIBUTE_NORMAL, nullptr));
    return GetHandle();
}

void CKorFile::Close() {
    m_hFile.Attach(INVALID_HANDLE_VALUE);
    m_dwAccess = GENERIC_READ | GENERIC_WRITE;
    m_dwDisposition = OPEN_ALWAYS;
    m_LastWriteTime = {};
}

bool CKorFile::OpenForQuery(CKorFile& file) const {
    return file.SetReadOnly().SetOpenExisting().Open(m_Path.c_str()) != nullptr;
}

DWORD CKorFile::Read(void* buffer, DWORD count) {
    if (!GetHandle()) {
        CKorFile file;
        return OpenForQuery(file) ? file.Read(buffer, count) : 0;
    }
    DWORD done = 0;
    return ReadFile(m_hFile.Get(), buffer, count, &done, nullptr) ? done : 0;
}

DWORD CKorFile::GetSize() {
    if (!GetHandle()) {
        CKorFile file;
        return OpenForQuery(file) ? file.GetSize() : 0;
    }
    DWORD high = 0;
    const DWORD size = GetFileSize(m_hFile.Get(), &high);
    return high != 0 || size == INVALID_FILE_SIZE ? 0 : size;
}

const SYSTEMTIME* CKorFile::GetLastWriteTime() {
    if (!GetHandle()) {
        CKorFile file;
        const SYSTEMTIME* const time = OpenForQuery(file) ? file.GetLastWriteTime() : nullptr;
        if (!time) return nullptr;
        m_LastWriteTime = *time;
        return &m_LastWriteTime;
    }
    FILETIME written;
    if (!GetFileTime(m_hFile.Get(), nullptr, nullptr, &written)) return nullptr;
    return FileTimeToSystemTime(&written, &m_LastWriteTime) ? &m_LastWriteTime : nullptr;
}

DWORD CKorFile::Write(const void* buffer, DWORD count) {
    DWORD done = 0;
    return WriteFile(m_hFile.Get(), buffer, count, &done, nullptr) ? done : 0;
}

DWORD CKorFile::RemoveRange(int offset, int count, DWORD method) {
    const DWORD start = Seek(offset, method);
    const DWORD size = Seek(0, FILE_END);
    if (start == INVALID_SET_FILE_POINTER || start > size) return INVALID_SET_FILE_POINTER;

    const DWORD behind = start + count;
    std::vector<unsigned char> tail(behind < size ? size - behind : 0);
    Seek(behind, FILE_BEGIN);
    if (Read(tail.data(), tail.size()) != tail.size()) return INVALID_SET_FILE_POINTER;
    Seek(start, FILE_BEGIN);
    if (Write(tail.data(), tail.size()) != tail.size()) return INVALID_SET_FILE_POINTER;
    SetEndOfFile();
    return GetPosition();
}
