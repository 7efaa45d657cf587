// What stands at the addresses that a host hands in. A bad address gives PixError::Parameter in place of a crash.
#pragma once
#include "KorClassLib/throw_error.h"
#include "platform/windows.h"
#include "sdklib/localisation.h"
#include <algorithm>
#include <cstring>
#include <string>

inline void* WritableAt(intptr_t address, size_t size) {
    void* const memory = reinterpret_cast<void*>(address);
    if (size != 0 && (!memory || IsBadWritePtr(memory, size))) ThrowError(PixError::Parameter);
    return memory;
}

template <class Record> const Record& RecordAt(intptr_t address) {
    const auto* const record = reinterpret_cast<const Record*>(address);
    if (!record || IsBadReadPtr(record, sizeof(Record))) ThrowError(PixError::Parameter);
    return *record;
}

inline std::string TextAt(intptr_t address) {
    constexpr size_t Limit = 0x10000; // the longest list of values, and more than any text
    const auto* const text = reinterpret_cast<const char*>(address);
    if (!text || IsBadStringPtrA(text, Limit)) ThrowError(PixError::Parameter);
    return std::string(text, strnlen(text, Limit));
}
inline std::string OptionalTextAt(intptr_t address) { return address ? TextAt(address) : std::string(); }

// As much as fits; always terminated
inline void PutTextAt(intptr_t address, const std::string& text, size_t size) {
    void* const buffer = WritableAt(address, std::min(text.size() + 1, size));
    CopyStringTruncated(static_cast<char*>(buffer), text.c_str(), size);
}
