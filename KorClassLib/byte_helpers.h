// Runs of bytes and texts of the system's code page. A null pointer or a count of 0 does nothing.
#pragma once
#include "platform/windows.h"
#include <cstddef>
#include <cstring>

inline void SafeMove(void* target, const void* source, size_t count) {
    if (target && source) std::memmove(target, source, count);
}
inline int SafeStrLen(const char* text) { return text ? lstrlenA(text) : 0; }
inline void SafeStrCpy(char* target, const char* source) {
    if (target && source) lstrcpyA(target, source);
}
inline void SafeStrCat(char* target, const char* source) {
    if (target && source) lstrcatA(target, source);
}

// The second byte of a two-byte character is no match.
const char* StrChrMB(const char* text, char character);
const char* StrRChrMB(const char* text, char character); // the last one

void InvertBytes(void* bytes, size_t count);
void CopyInverted(void* target, const void* source, size_t count); // whole 4 bytes, counted from the end
void ReverseBytes(void* bytes, size_t count);
void ReverseBlocks(void* bytes, size_t total, size_t blockSize); // each whole block for itself
void SwapBytes16(void* words, size_t bytes);
