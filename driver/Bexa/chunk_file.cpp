#include "driver/Bexa/chunk_file.h"
#include <bit>

static_assert(std::endian::native == std::endian::little, "words go into the file as they lie in memory");

HANDLE CChunkFile::DoOpen() {
    m_dwHeader = 0;
    if (CKorFile::DoOpen()) Rewind();
    return GetHandle();
}

bool CChunkFile::WriteHeader(DWORD value) {
    m_dwHeader = value;
    return Seek(0) == 0 && Write(&value, sizeof value) == sizeof value;
}

bool CChunkFile::StartAnew(DWORD header) { return Seek(0) == 0 && SetEndOfFile() && WriteHeader(header); }

// ---- Reading ----

bool CChunkFile::ReadRecordHeader(DWORD offset) {
    m_dwOffset = offset;
    RecordHeader header;
    const bool isWhole = Seek(int(offset)) == offset && Read(&header, sizeof header) == sizeof header &&
                         0ULL + GetDataOffset() + header.size <= GetSize();
    m_Current = isWhole ? header : RecordHeader{};
    return isWhole;
}

bool CChunkFile::Rewind() {
    if (!GetHandle()) return false;
    if (DWORD header = 0; Seek(0) == 0 && Read(&header, sizeof header) > 0) m_dwHeader = header;
    return ReadRecordHeader(sizeof m_dwHeader);
}

bool CChunkFile::Next() { return GetHandle() && ReadRecordHeader(GetDataOffset() + m_Current.size); }

bool CChunkFile::Find(unsigned char type, RationalPair name) {
    for (bool more = Rewind(); more; more = Next())
        if (m_Current.type == type && 1LL * m_Current.numerator * name.den == 1LL * m_Current.denominator * name.num)
            return true;
    return false;
}

bool CChunkFile::ReadData(Bytes buffer) {
    return m_Current.size <= buffer.size() && Read(buffer.data(), m_Current.size) > 0;
}

bool CChunkFile::ReadRecord(Bytes buffer, unsigned char type, RationalPair name) {
    return Find(type, name) && ReadData(buffer);
}

// ---- Writing ----

bool CChunkFile::AppendRecord(ConstBytes data, unsigned char type, RationalPair name) {
    if (!GetHandle() || (GetSize() < sizeof m_dwHeader && !WriteHeader(m_dwHeader))) return false;
    for (bool more = Rewind(); more;) more = Next();
    const RecordHeader header{type, name.num, name.den, DWORD(data.size())};
    // Cut first: what a full disk leaves of the record must not be completed by old bytes.
    return Seek(int(m_dwOffset)) == m_dwOffset && SetEndOfFile() && Write(&header, sizeof header) == sizeof header &&
           Write(data.data(), DWORD(data.size())) == data.size();
}

bool CChunkFile::DeleteRecord(unsigned char type, RationalPair name) {
    return Find(type, name) &&
           RemoveRange(int(m_dwOffset), int(sizeof m_Current + m_Current.size)) != INVALID_SET_FILE_POINTER;
}

bool CChunkFile::ReplaceRecord(ConstBytes data, unsigned char type, RationalPair name) {
    while (Find(type, name))
        if (!DeleteRecord(type, name)) return false; // the new record would never be found
    return AppendRecord(data, type, name);
}
