#include "sdklib/text_helpers.h"
#include "KorClassLib/byte_helpers.h"
#include "platform/isis.h"
#include "platform/windows.h"

namespace {

// The user's decimal separator; 0 when there is none of one plain character
char GetLocaleDecimalChar() {
    char separator[8] = "";
    if (GetLocaleInfoA(isis::GetLanguage(), LOCALE_SDECIMAL, separator, sizeof separator) == 0) return 0;
    return static_cast<signed char>(separator[0]) < 0 ? '\0' : separator[0];
}

bool ReplaceFirst(std::string& text, char from, char to) {
    if (from == 0 || to == 0) return false;
    if (const size_t at = text.find(from); at != text.npos) text[at] = to;
    return true;
}

bool IsBlank(const char* character) {
    WORD types[2]{};
    const int length = static_cast<int>(CharNextA(character) - character);
    return GetStringTypeExA(LOCALE_SYSTEM_DEFAULT, CT_CTYPE1, character, length, types) &&
           (types[0] & (C1_SPACE | C1_CNTRL)) != 0;
}

} // namespace

bool ToLocaleDecimal(std::string& text) { return ReplaceFirst(text, '.', GetLocaleDecimalChar()); }
bool FromLocaleDecimal(std::string& text) { return ReplaceFirst(text, GetLocaleDecimalChar(), '.'); }

void TrimLeftSpaces(std::string& text) {
    const char* first = text.c_str();
    while (*first && IsBlank(first)) first = CharNextA(first);
    text.erase(0, first - text.c_str());
}

void TrimRightSpaces(std::string& text) {
    const char* end = text.c_str();
    for (const char *at = end, *next; *at; at = next) {
        next = CharNextA(at);
        if (!IsBlank(at)) end = next;
    }
    text.resize(end - text.c_str());
}

bool FileExists(const std::string& path) {
    WIN32_FIND_DATAA found;
    const HANDLE search = FindFirstFileA(path.c_str(), &found);
    return search != INVALID_HANDLE_VALUE && FindClose(search);
}
