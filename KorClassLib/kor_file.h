// One file with the settings that it will be opened with. Nothing throws: a failure answers 0, null or false.
#pragma once
#include "KorClassLib/handle_holder.h"
#include <string>

class CKorFile {
public:
    explicit CKorFile(const char* path = nullptr) { SetPath(path ? path : ""); }
    virtual ~CKorFile() = default;

    // Read and write, opened or created, unless one of these says otherwise; Close puts the settings back
    CKorFile& SetReadOnly() { return m_dwAccess = GENERIC_READ, *this; }
    CKorFile& SetWriteOnly() { return m_dwAccess = GENERIC_WRITE, *this; }
    CKorFile& SetCreateNew() { return m_dwDisposition = CREATE_NEW, *this; }
    CKorFile& SetCreateAlways() { return m_dwDisposition = CREATE_ALWAYS, *this; }
    CKorFile& SetOpenExisting() { return m_dwDisposition = OPEN_EXISTING, *this; }

    void SetPath(const std::string& path) { m_Path = path; }
    const std::string& GetPath() const { return m_Path; }
    std::string GetDirectory() const; // without its last backslash; empty: none

    HANDLE Open(const char* path = nullptr); // null: the path that is set
    virtual HANDLE DoOpen();                 // a file for writing gets its folder made
    void Close();
    HANDLE GetHandle() const { return m_hFile.IsInvalid() ? nullptr : m_hFile.Get(); }

    // These three also answer while the file is not open.
    DWORD Read(void* buffer, DWORD count);
    DWORD GetSize();
    const SYSTEMTIME* GetLastWriteTime(); // UTC; lives as long as this object

    DWORD Write(const void* buffer, DWORD count);
    bool Flush() { return FlushFileBuffers(m_hFile.Get()); }
    DWORD GetPosition() { return Seek(0, FILE_CURRENT); }
    DWORD Seek(int distance, DWORD method = FILE_BEGIN) {
        return SetFilePointer(m_hFile.Get(), distance, nullptr, method);
    }
    bool SetEndOfFile() { return ::SetEndOfFile(m_hFile.Get()); }
    DWORD RemoveRange(int offset, int count, DWORD method = FILE_BEGIN); // the new position; -1: failed
    bool Lock(DWORD offset, DWORD count) { return LockFile(m_hFile.Get(), offset, 0, count, 0); }
    bool Unlock(DWORD offset, DWORD count) { return UnlockFile(m_hFile.Get(), offset, 0, count, 0); }

private:
    bool OpenForQuery(CKorFile& file) const;

    CHandleHolder m_hFile;
    std::string m_Path;
    DWORD m_dwAccess = GENERIC_READ | GENERIC_WRITE;
    DWORD m_dwDisposition = OPEN_ALWAYS;
    SYSTEMTIME m_LastWriteTime{};
};
