#include "sdklib/tags/string_tag_list.h"
#include "sdklib/tags/tag_base.h"
#include <algorithm>
#include <string_view>

void StringTagList::AddIfAscii(SDKTagBaseC& tag) {
    if (tag.GetType() == TagType::Ascii) m_Tags.push_back(&tag);
}
bool StringTagList::Contains(const SDKTagBaseC& tag) const { return std::ranges::count(m_Tags, &tag) > 0; }

static constexpr std::string_view DIGITS = "0123456789abcdef";

// Blanks, quotes and what is no plain character become "=" and two digits.
std::string EscapeText(const std::string& text) {
    std::string escaped;
    for (const char character : text) {
        const auto code = static_cast<unsigned char>(character);
        if (code > ' ' && code < 0x7F && code != '"' && code != '\'' && code != '=')
            escaped += character;
        else
            escaped += {'=', DIGITS[code >> 4], DIGITS[code & 15]};
    }
    return escaped;
}

static int HexDigit(char character) {
    if (character >= 'A' && character <= 'F') character += 'a' - 'A';
    const size_t digit = DIGITS.find(character);
    return digit == DIGITS.npos ? 0 : static_cast<int>(digit);
}
std::string UnescapeText(const std::string& text) {
    std::string plain;
    for (size_t i = 0; i < text.size(); ++i) {
        if (text[i] != '=') {
            plain += text[i];
            continue;
        }
        if (i + 2 >= text.size()) break; // cut off
        plain += static_cast<char>(HexDigit(text[i + 1]) << 4 | HexDigit(text[i + 2]));
        i += 2;
    }
    return plain.c_str(); // a zero among the characters ends the text
}
