#include "KorClassLib/large_buffer.h"
#include "KorClassLib/shared_library.h"
#include "KorClassLib/throw_error.h"
#include <algorithm>
#include <cstring>

namespace {
constexpr unsigned largestWrite = 8 << 20;
constexpr unsigned commitStep = 2 << 20; // the system is fastest with whole steps of this size
constexpr unsigned long long largestSize = 0xFFFFFFFF;
} // namespace

CLargeBuffer::CLargeBuffer() { SetTempPath(GetTempFolder()); }

CLargeBuffer::~CLargeBuffer() {
    ReleaseMemory();
    CloseFile();
}

bool CLargeBuffer::SetTempPath(const std::string& folder) {
    CloseFile();
    char name[MAX_PATH] = "";
    m_szFileName.reserve(sizeof name); // a file whose name cannot be kept would stay for ever
    if (!GetTempFileNameA(folder.c_str(), "CA", 0, name)) return false;
    m_szFileName = name;
    m_hFile.Attach(CreateFileA(name, GENERIC_READ | GENERIC_WRITE, FILE_SHARE_READ, nullptr, OPEN_ALWAYS,
                               FILE_FLAG_SEQUENTIAL_SCAN | FILE_FLAG_DELETE_ON_CLOSE | FILE_ATTRIBUTE_TEMPORARY,
                               nullptr));
    return !m_hFile.IsInvalid();
}

void CLargeBuffer::CloseFile() {
    m_hFile.Close();
    if (!m_szFileName.empty()) DeleteFileA(m_szFileName.c_str());
    m_szFileName.clear();
}

void CLargeBuffer::Write(const void* data, unsigned count, bool rewind) {
    if (count > 0) {
        const unsigned long long end = 1ULL * m_dwOffset + count;
        if (end > largestSize) ThrowError(PixError::CannotWrite);
        const auto size = std::max(m_dwSize, static_cast<unsigned>(end));
        SpillToFile(size);
        if (m_bFileMode) {
            WriteFileAt(m_dwOffset, static_cast<const unsigned char*>(data), count);
        } else {
            CommitMemory(size);
            std::memcpy(m_lpPointer + m_dwOffset, data, count);
        }
        m_dwSize = size;
    }
    m_dwOffset = rewind ? 0 : m_dwOffset + count;
}

void CLargeBuffer::Read(void* buffer, unsigned count) {
    if (count == 0) return;
    if (1ULL * m_dwOffset + count > m_dwSize) ThrowError(PixError::PastEnd);
    if (m_bFileMode) {
        MoveFilePointer(m_dwOffset);
        DWORD done = 0;
        if (!ReadFile(m_hFile.Get(), buffer, count, &done, nullptr) || done != count) ThrowError(PixError::CannotRead);
    } else {
        std::memcpy(buffer, m_lpPointer + m_dwOffset, count);
    }
    m_dwOffset += count;
}

unsigned CLargeBuffer::SetPointer(long long distance, unsigned method) {
    const long long position = distance + (method == FILE_CURRENT ? m_dwOffset : method == FILE_END ? m_dwSize : 0);
    if (position < 0 || position > static_cast<long long>(largestSize)) ThrowError(PixError::CannotSeek);
    return m_dwOffset = static_cast<unsigned>(position);
}

void CLargeBuffer::Clear() {
    m_dwOffset = m_dwSize = 0;
    m_bFileMode = false;
}

void CLargeBuffer::Reset() {
    if (m_bReserved)
        VirtualFree(m_lpPointer, m_dwBlockSize, MEM_DECOMMIT);
    else
        ReleaseMemory();
    m_dwCommitted = 0;
    EmptyFile();
    Clear();
}

void CLargeBuffer::AttachMemory(void* address, unsigned size) {
    ReleaseMemory();
    Clear();
    m_lpPointer = static_cast<unsigned char*>(address);
    m_dwBlockSize = m_dwCommitted = m_dwSize = size;
}

void CLargeBuffer::SpillToFile(unsigned bytes) {
    if (m_bFileMode || m_hFile.IsInvalid() || bytes <= GetMemoryRoom()) return;
    try {
        WriteFileAt(0, m_lpPointer, m_dwSize);
    } catch (int) { // the data stays in memory, and the disk gets its space back
        EmptyFile();
        throw;
    }
    ReleaseMemory();
    m_bFileMode = true;
}

unsigned CLargeBuffer::GetMemoryRoom() const {
    if (!m_lpPointer) return m_dwLimit;
    return m_bReserved ? std::min(m_dwBlockSize, m_dwLimit) : m_dwBlockSize;
}

void CLargeBuffer::CommitMemory(unsigned size) {
    if (size > GetMemoryRoom()) ThrowError(PixError::NoMemory);
    if (!m_lpPointer) {
        m_lpPointer = static_cast<unsigned char*>(VirtualAlloc(nullptr, m_dwLimit, MEM_RESERVE, PAGE_NOACCESS));
        if (!m_lpPointer) ThrowError(PixError::NoMemory);
        m_dwBlockSize = m_dwLimit;
        m_bReserved = true;
    }
    if (size <= m_dwCommitted) return;
    const unsigned end = size + std::min(-size % commitStep, m_dwBlockSize - size);
    if (!VirtualAlloc(m_lpPointer + m_dwCommitted, end - m_dwCommitted, MEM_COMMIT, PAGE_READWRITE))
        ThrowError(PixError::NoMemory);
    m_dwCommitted = end;
}

void CLargeBuffer::ReleaseMemory() {
    if (m_bReserved) VirtualFree(m_lpPointer, 0, MEM_RELEASE);
    m_lpPointer = nullptr;
    m_dwBlockSize = m_dwCommitted = 0;
    m_bReserved = false;
}

void CLargeBuffer::MoveFilePointer(unsigned position) {
    if (m_hFile.IsInvalid()) ThrowError(PixError::NoFile);
    LONG high = 0;
    SetLastError(ERROR_SUCCESS);
    const DWORD moved = SetFilePointer(m_hFile.Get(), static_cast<LONG>(position), &high, FILE_BEGIN);
    if (moved == INVALID_SET_FILE_POINTER && GetLastError() != ERROR_SUCCESS) ThrowError(PixError::CannotSeek);
}

void CLargeBuffer::WriteFileAt(unsigned position, const unsigned char* data, unsigned count) {
    MoveFilePointer(position);
    while (count > 0) {
        DWORD done = 0;
        if (!WriteFile(m_hFile.Get(), data, std::min(count, largestWrite), &done, nullptr) || done == 0)
            ThrowError(PixError::CannotWrite);
        data += done;
        count -= done;
    }
}

void CLargeBuffer::EmptyFile() {
    if (!m_hFile.IsInvalid() && SetFilePointer(m_hFile.Get(), 0, nullptr, FILE_BEGIN) == 0) SetEndOfFile(m_hFile.Get());
}
