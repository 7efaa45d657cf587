#include "KorClassLib/kor_buffer.h"
#include "KorClassLib/byte_helpers.h"
#include "KorClassLib/kor_file.h"
#include <numeric>

void CKorBuffer::SetSize(unsigned bytes) {
    if (bytes == 0)
        Detach();
    else
        m_Data.resize(bytes);
}

void CKorBuffer::Assign(const void* bytes, unsigned count) {
    const auto* first = static_cast<const unsigned char*>(bytes);
    m_Data.assign(first, first + count);
}

bool CKorBuffer::Insert(unsigned offset, const void* bytes, unsigned count) {
    if (offset > GetSize()) return false;
    const auto* first = static_cast<const unsigned char*>(bytes);
    m_Data.insert(m_Data.begin() + offset, first, first + count);
    return true;
}

bool CKorBuffer::InsertBuffer(unsigned offset, const CKorBuffer& other) {
    const std::vector<unsigned char> copy = other.m_Data; // it may be this one
    return Insert(offset, copy.data(), copy.size());
}

bool CKorBuffer::Remove(unsigned offset, void* removed, unsigned count) {
    if (offset > GetSize()) return false;
    count = std::min(count, GetSize() - offset);
    SafeMove(removed, GetData() + offset, count);
    m_Data.erase(m_Data.begin() + offset, m_Data.begin() + offset + count);
    return true;
}

void CKorBuffer::Invert() { InvertBytes(GetData(), GetSize()); }

bool CKorBuffer::LoadFile(const char* path) {
    CKorFile file;
    if (!file.SetReadOnly().SetOpenExisting().Open(path)) return false;
    SetSize(file.GetSize());
    return file.Read(GetData(), GetSize()) == GetSize();
}

bool CKorBuffer::SaveFile(const char* path) const {
    CKorFile file;
    return file.SetWriteOnly().SetCreateNew().Open(path) && file.Write(GetData(), GetSize()) == GetSize();
}

unsigned CUintBuffer::Sum() const { return std::accumulate(GetData(), GetData() + GetCount(), 0U); }
