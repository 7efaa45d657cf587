// Growable bytes, and 32-bit counters on the same storage
#pragma once
#include <algorithm>
#include <utility>
#include <vector>

class CKorBuffer {
public:
    virtual ~CKorBuffer() = default;
    CKorBuffer() = default;
    CKorBuffer(const CKorBuffer&) = default;
    CKorBuffer(CKorBuffer&&) = default;
    CKorBuffer& operator=(const CKorBuffer&) = default;
    CKorBuffer& operator=(CKorBuffer&&) = default;
    CKorBuffer& operator+=(const CKorBuffer& other) { return AppendBuffer(other), *this; }

    unsigned char* GetData() { return m_Data.data(); }
    const unsigned char* GetData() const { return m_Data.data(); }
    unsigned GetSize() const { return m_Data.size(); }
    void SetSize(unsigned bytes); // new bytes are 0; a smaller size keeps the memory, 0 gives it back
    void Free() { SetSize(0); }

    void Assign(const void* bytes, unsigned count);
    void Append(const void* bytes, unsigned count) { Insert(GetSize(), bytes, count); }
    void AppendBuffer(const CKorBuffer& other) { InsertBuffer(GetSize(), other); }
    bool Insert(unsigned offset, const void* bytes, unsigned count); // false: behind the end
    bool InsertBuffer(unsigned offset, const CKorBuffer& other);
    bool Remove(unsigned offset, void* removed, unsigned count); // removed: a copy of them, or null

    void Fill(int value) { std::fill(m_Data.begin(), m_Data.end(), static_cast<unsigned char>(value)); }
    void Zero() { Fill(0); }
    virtual void Invert();

    std::vector<unsigned char> Detach() { return std::exchange(m_Data, {}); }
    void Attach(std::vector<unsigned char> data) { m_Data = std::move(data); }
    void TakeFrom(CKorBuffer& other) { Attach(other.Detach()); }

    bool LoadFile(const char* path);
    bool SaveFile(const char* path) const; // never over an existing file

private:
    std::vector<unsigned char> m_Data;
};

// Where a caller names a number of counters, those that exist are used.
class CUintBuffer : public CKorBuffer {
public:
    void SetCount(unsigned count) { SetSize(count * sizeof(unsigned)); }
    unsigned GetCount() const { return GetSize() / sizeof(unsigned); }
    unsigned* GetData() { return reinterpret_cast<unsigned*>(CKorBuffer::GetData()); }
    const unsigned* GetData() const { return reinterpret_cast<const unsigned*>(CKorBuffer::GetData()); }
    unsigned* GetPtr() { return GetData(); }

    void Fill(unsigned value) { std::fill_n(GetData(), GetCount(), value); }
    unsigned Sum() const; // wraps
    void AddBytes(const unsigned char* bytes, unsigned count) { Add(bytes, count); }
    void AddCounters(const unsigned* counters, unsigned count) { Add(counters, count); }
    void AddCounters(const CUintBuffer& other) { Add(other.GetData(), other.GetCount()); }
    void SetFromBytes(const unsigned char* bytes, unsigned count) { std::copy_n(bytes, Clip(count), GetData()); }
    void SetFromCounters(const unsigned* counters, unsigned count) { std::copy_n(counters, Clip(count), GetData()); }
    void ToBytes(unsigned char* bytes, unsigned count) const { std::copy_n(GetData(), Clip(count), bytes); }
    void ToCounters(unsigned* counters, unsigned count) const { std::copy_n(GetData(), Clip(count), counters); }
    void CopyTo(CUintBuffer& other) const { other = *this; }

private:
    unsigned Clip(unsigned count) const { return std::min(count, GetCount()); }
    template <class Value> void Add(const Value* values, unsigned count) {
        unsigned* const counters = GetData();
        for (unsigned i = 0, end = Clip(count); i < end; ++i) counters[i] += values[i];
    }
};
