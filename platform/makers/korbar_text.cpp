#include "platform/makers/korbar_text.h"
#include <string_view>

namespace korbar {

namespace {
// A character's value is its place in the alphabet.
constexpr std::string_view Code39Alphabet = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ-. $/+%";
constexpr std::string_view CodabarAlphabet = "0123456789-$:/.+ABCD";

size_t SumOfValues(std::string_view text, std::string_view alphabet) {
    size_t sum = 0;
    for (const char character : text) sum += alphabet.find(character);
    return sum;
}

bool FitsModulus43(std::string_view data, char check) {
    return Code39Alphabet[SumOfValues(data, Code39Alphabet) % Code39Alphabet.size()] == check;
}
bool FitsModulus10(std::string_view data, char check) {
    int sum = check - '0', weight = 3;
    for (auto digit = data.rbegin(); digit != data.rend(); ++digit, weight = 4 - weight) sum += weight * (*digit - '0');
    return sum % 10 == 0;
}
bool FitsRemainder7(std::string_view data, char check) {
    int remainder = 0;
    for (const char digit : data) {
        if (digit < '0' || digit > '9') return false;
        remainder = (remainder * 10 + digit - '0') % 7;
    }
    return remainder == check - '0';
}

// `frame`: the start and the stop character
bool HasRightCheckDigit(std::string_view text, std::string_view frame, const TypeInfo& type) {
    if (text.size() < 2) return false;
    const std::string_view data = text.substr(0, text.size() - 1);
    if (type.dwBarType == Code39) return FitsModulus43(data, text.back());
    if (type.dwBarType == Interleaved25) return FitsModulus10(data, text.back());
    if (type.dwCodabarMethod == Remainder7) return FitsRemainder7(data, text.back());
    return (SumOfValues(text, CodabarAlphabet) + SumOfValues(frame, CodabarAlphabet)) % 16 == 0;
}

// Code 39 spells the rest of ASCII as one of four signs and a letter; -1: this is no such pair.
int CharacterOfPair(char sign, char letter) {
    constexpr std::string_view BehindPercent{"\x1B\x1C\x1D\x1E\x1F;<=>?[\\]^_{|}~\x7F\0@`\x7F\x7F\x7F", 26};
    if (letter < 'A' || letter > 'Z') return -1;
    const int index = letter - 'A';
    switch (sign) {
    case '$': return 1 + index;
    case '+': return 'a' + index;
    case '/': return letter <= 'O' || letter == 'Z' ? '!' + index : -1;
    case '%': return BehindPercent[size_t(index)];
    default: return -1;
    }
}
std::string InFullAscii(const std::string& text) {
    std::string ascii;
    for (size_t i = 0; i < text.size(); ++i) {
        const int pair = CharacterOfPair(text[i], text[i + 1]);
        ascii += pair < 0 ? text[i] : char(pair);
        if (pair >= 0) ++i;
    }
    return ascii;
}

// Code 39, Codabar and Interleaved 2 of 5, whose last character may be a check digit
std::optional<std::string> WithOptionalCheck(std::string text, std::string_view frame, const TypeInfo& type) {
    std::string check;
    if (type.dwOptions & CheckDigit) {
        if (!HasRightCheckDigit(text, frame, type)) return {};
        if (type.dwOptions & PutOutCheckDigit) check = text.back();
        text.pop_back();
    }
    text = (type.dwOptions & FullAscii ? InFullAscii(text) : text) + check;
    return type.dwOptions & StartAndStop && !frame.empty() ? frame.front() + text + frame.back() : text;
}

// EAN and UPC, whose check digit the reader has verified
std::string ArticleNumber(const std::string& read, const TypeInfo& type) {
    const size_t blank = read.find(' ');
    std::string number = read.substr(0, blank);
    if (type.dwBarType == UpcA || type.dwBarType == UpcE) {
        if (!(type.dwOptions & PutOutCheckDigit)) number.pop_back();
        if (!(type.dwOptions & Header)) number.erase(0, 1);
    }
    if (blank == std::string::npos) return number;
    const std::string addon = read.substr(blank + 1);
    return type.dwOptions & (AutoAddon | (addon.size() == 2 ? Addon2 : Addon5)) ? number + ' ' + addon : number;
}
} // namespace

std::optional<std::string> ApplyOptions(std::string read, const TypeInfo& type) {
    switch (type.dwBarType) {
    case Ean8:
    case Ean13:
    case UpcA:
    case UpcE: return ArticleNumber(read, type);
    case Code39: return WithOptionalCheck(read, "**", type);
    case Interleaved25: return WithOptionalCheck(read, "", type);
    case Codabar:
        return WithOptionalCheck(read.substr(1, read.size() - 2), std::string{read.front(), read.back()}, type);
    default: return read;
    }
}

} // namespace korbar
