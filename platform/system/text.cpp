// Code pages, the locale, and comparing texts.
#include "platform/reset.h"
#include "platform/testing.h"
#include "platform/windows.h"

#include <algorithm>
#include <atomic>
#include <cctype>
#include <cstring>
#include <strings.h>

namespace {

std::atomic<char> g_DecimalSeparator{'.'};
std::atomic<UINT> g_CodePage{1252};

// Windows-1252 differs from Latin-1 in these; 0: undefined there, kept as it is.
constexpr WCHAR HighHalf[32] = {0x20AC, 0,      0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021, 0x02C6, 0x2030, 0x0160,
                                0x2039, 0x0152, 0,      0x017D, 0,      0,      0x2018, 0x2019, 0x201C, 0x201D, 0x2022,
                                0x2013, 0x2014, 0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0,      0x017E, 0x0178};

WCHAR ToWide(BYTE character) {
    const bool differs = character >= 0x80 && character < 0xA0 && HighHalf[character - 0x80];
    return differs ? HighHalf[character - 0x80] : character;
}

int ToNarrow(WCHAR character) {
    const auto found = std::find(std::begin(HighHalf), std::end(HighHalf), character);
    if (character && found != std::end(HighHalf)) return 0x80 + static_cast<int>(found - std::begin(HighHalf));
    return character < 0x100 ? character : -1;
}

std::string_view Counted(LPCSTR text, int length) {
    return length < 0 ? std::string_view(text) : std::string_view(text, length);
}

} // namespace

namespace platform {

void ResetText() {
    g_DecimalSeparator = '.';
    g_CodePage = 1252;
}

void SetDecimalSeparator(char separator) { g_DecimalSeparator = separator; }
void SetCodePage(UINT codePage) { g_CodePage = codePage; }

} // namespace platform

int lstrlenA(LPCSTR text) { return text ? static_cast<int>(std::strlen(text)) : 0; }
LPSTR lstrcpyA(LPSTR to, LPCSTR from) { return std::strcpy(to, from); }
LPSTR lstrcatA(LPSTR to, LPCSTR from) { return std::strcat(to, from); }

LPSTR lstrcpynA(LPSTR to, LPCSTR from, int size) {
    if (size <= 0) return to;
    const std::size_t length = strnlen(from, size - 1);
    std::memmove(to, from, length);
    to[length] = 0;
    return to;
}

int lstrcmpA(LPCSTR left, LPCSTR right) { return std::strcmp(left, right); }
int lstrcmpiA(LPCSTR left, LPCSTR right) { return strcasecmp(left, right); }

BOOL IsDBCSLeadByte(BYTE character) {
    return g_CodePage == 932 && ((character >= 0x81 && character <= 0x9F) || (character >= 0xE0 && character <= 0xFC));
}

LPSTR CharNextA(LPCSTR at) {
    const int step = *at == 0 ? 0 : IsDBCSLeadByte(*at) && at[1] ? 2 : 1;
    return const_cast<LPSTR>(at + step);
}

LPSTR CharPrevA(LPCSTR start, LPCSTR at) {
    LPCSTR previous = start;
    while (previous < at) { // only from the start is it known which bytes belong together
        const LPCSTR next = CharNextA(previous);
        if (next >= at || next == previous) break;
        previous = next;
    }
    return const_cast<LPSTR>(previous);
}

int GetLocaleInfoA(DWORD, DWORD what, LPSTR text, int size) {
    if (what != LOCALE_SDECIMAL || (size != 0 && size < 2)) {
        SetLastError(what != LOCALE_SDECIMAL ? ERROR_INVALID_PARAMETER : ERROR_INSUFFICIENT_BUFFER);
        return 0;
    }
    if (size == 0) return 2;
    text[0] = g_DecimalSeparator;
    text[1] = 0;
    return 2;
}

BOOL GetStringTypeExA(DWORD, DWORD, LPCSTR text, int length, WORD* types) {
    const std::size_t count = length < 0 ? std::strlen(text) + 1 : length;
    for (std::size_t i = 0; i < count; ++i) {
        const BYTE c = text[i];
        const bool blank = c == ' ' || c == '\t' || c == 0xA0, space = blank || (c >= '\n' && c <= '\r');
        types[i] = (blank ? C1_BLANK : 0) | (space ? C1_SPACE : 0) | (c < ' ' || c == 0x7F ? C1_CNTRL : 0);
    }
    return TRUE;
}

int CompareStringA(DWORD, DWORD flags, LPCSTR left, int leftLength, LPCSTR right, int rightLength) {
    std::string a(Counted(left, leftLength)), b(Counted(right, rightLength));
    if (flags & NORM_IGNORECASE)
        for (std::string* text : {&a, &b})
            std::transform(text->begin(), text->end(), text->begin(), [](unsigned char c) { return std::tolower(c); });
    return a < b ? CSTR_LESS_THAN : a == b ? CSTR_EQUAL : CSTR_GREATER_THAN;
}

// Both count the zero when the length is -1, and answer the room needed when the size is 0.
int MultiByteToWideChar(UINT, DWORD, LPCSTR text, int length, LPWSTR wide, int size) {
    const int count = length < 0 ? lstrlenA(text) + 1 : length;
    if (size == 0) return count;
    std::transform(text, text + std::min(count, size), wide, [](char c) { return ToWide(c); });
    if (count <= size) return count;
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return 0;
}

int WideCharToMultiByte(UINT, DWORD, LPCWSTR wide, int length, LPSTR text, int size, LPCSTR fallback,
                        BOOL* usedFallback) {
    const int count = length < 0 ? static_cast<int>(std::char_traits<WCHAR>::length(wide)) + 1 : length;
    if (usedFallback) *usedFallback = FALSE;
    if (size == 0) return count;
    for (int i = 0; i < std::min(count, size); ++i) {
        const int narrow = ToNarrow(wide[i]);
        text[i] = static_cast<char>(narrow >= 0 ? narrow : fallback ? *fallback : '?');
        if (narrow < 0 && usedFallback) *usedFallback = TRUE;
    }
    if (count <= size) return count;
    SetLastError(ERROR_INSUFFICIENT_BUFFER);
    return 0;
}
