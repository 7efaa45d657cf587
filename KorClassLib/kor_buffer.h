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
    unsigned long GetSize() const { return m_Data.size(); }
    void SetSize(unsigned long bytes); // new bytes are 0; a smaller size keeps the memory, 0 gives it back
    void Free() { SetSize(0); }

    void Assign(const void* bytes, unsigned long count);
    void Append(const void* bytes, unsigned long count) { Insert(GetSize(), bytes, count); }
    void AppendBuffer(const CKorBuffer& other) { InsertBuffer(GetSize(), other); }
    bool Insert(unsigned long offset, const void* bytes, unsigned long count); // false: behind the end
    bool InsertBuffer(unsigned long offset, const CKorBuffer& other);
    bool Remove(unsigned long offset, void* removed, unsigned long count); // removed: a copy of them, or null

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
    void SetCount(unsigned long count) { SetSize(count * sizeof(unsigned long)); }
    unsigned long GetCount() const { return GetSize() / sizeof(unsigned long); }
    unsigned long* GetData() { return reinterpret_cast<unsigned long*>(CKorBuffer::GetData()); }
    const unsigned long* GetData() const { return reinterpret_cast<const unsigned long*>(CKorBuffer::GetData()); }
    unsigned long* GetPtr() { return GetData(); }

    void Fill(unsigned long value) { std::fill_n(GetData(), GetCount(), value); }
    unsigned long Sum() const; // wraps
    void AddBytes(const unsigned char* bytes, unsigned long count) { Add(bytes, count); }
    void AddCounters(const unsigned long* counters, unsigned long count) { Add(counters, count); }
    void AddCounters(const CUintBuffer& other) { Add(other.GetData(), other.GetCount()); }
    void SetFromBytes(const unsigned char* bytes, unsigned long count) { std::copy_n(bytes, Clip(count), GetData()); }
    void SetFromCounters(const unsigned long* counters, unsigned long count) {
        std::copy_n(counters, Clip(count), GetData());
    }
    void ToBytes(unsigned char* bytes, unsigned long count) const { std::copy_n(GetData(), Clip(count), bytes); }
    void ToCounters(unsigned long* counters, unsigned long count) const {
        std::copy_n(GetData(), Clip(count), counters);
    }
    void CopyTo(CUintBuffer& other) const { other = *this; }

private:
    unsigned long Clip(unsigned long count) const { return std::min(count, GetCount()); }
    template <class Value> void Add(const Value* values, unsigned long count) {
        unsigned long* const counters = GetData();
        for (unsigned long i = 0, end = Clip(count); i < end; ++i) counters[i] += values[i];
    }
};
