#include "driver/tagdefs/endorser_string.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/byte_helpers.h"
#include "platform/isis.h"
#include "sdklib/text_helpers.h"
#include <algorithm>
#include <string_view>

struct Token {
    std::string_view name, scannerText;
    int width;
};
static constexpr Token Tokens[] = {
    {"TIME", "\\TIME", 8}, {"MDY", "\\MDY", 10}, {"DMY", "\\DMY", 10}, {"YMD", "\\YMD", 10},
    {"U", "\x1C", 1},      {"D", "\x1D", 1},     {"R", "\x1E", 1},     {"L", "\x1F", 1},
};

// C, C5, CC, CC5, C5C or C5C5: one or two counters and how many characters each has, 9 if it does not say
struct CounterToken {
    int first, second;
}; // second: 0 with one counter
static std::optional<CounterToken> ReadCounterToken(std::string_view token) {
    const auto digitAt = [&](size_t i) {
        return i < token.size() && token[i] > '0' && token[i] <= '9' ? token[i] - '0' : 0;
    };
    const int first = digitAt(1);
    const size_t behind = first ? 2 : 1;
    if (token.size() == behind) return CounterToken{first ? first : 9, 0};
    if (token[behind] != 'C') return {};
    const int second = digitAt(behind + 1); // <CC35> means <CC3>
    if (!second && token.size() > behind + 1) return {};
    return CounterToken{first ? first : 9, second ? second : 9};
}

static std::string LowDigits(int counter, int length) {
    std::string digits(length, '0');
    for (int i = length; --i >= 0; counter /= 10) digits[i] = static_cast<char>('0' + std::max(counter, 0) % 10);
    return digits;
}

namespace {
class Converter {
public:
    Converter(int counter1, int counter2, bool backslashIsByte)
        : m_Counter1(counter1), m_Counter2(counter2), m_BackslashIsByte(backslashIsByte) {}
    ImprinterText Convert(const char* next) {
        while (*next) next = *next == '<' ? ReadAngle(next) : ReadCharacter(next);
        m_Result.tooLong =
            m_nPrinted > EndorserStringC::MaxPrintedLength || m_Result.text.size() > EndorserStringC::MaxScannerLength;
        return std::move(m_Result);
    }

private:
    const char* ReadAngle(const char* next) {
        const char* const end = StrChrMB(next, '>');
        return end && PutToken({next + 1, end}) ? end + 1 : ReadCharacter(next);
    }
    const char* ReadCharacter(const char* next) {
        const auto code = static_cast<unsigned char>(*next);
        if (code < 0x20 || code > 0x7E) {
            m_Result.wrongFormat = true;
            return CharNextA(next);
        }
        if (code == '\\')
            Put(m_BackslashIsByte ? "\x7F" : "\\\\", 1);
        else if (code == '[' || code == ']')
            Put({'\\', *next}, 1);
        else
            Put({*next}, 1);
        return next + 1;
    }
    bool PutToken(std::string_view token) {
        if (!token.starts_with('C')) {
            const auto* const known = std::ranges::find(Tokens, token, &Token::name);
            if (known == std::end(Tokens)) return false;
            Put(std::string(known->scannerText), known->width);
            return true;
        }
        if (token.size() > 4) return false;
        const std::optional<CounterToken> counters = ReadCounterToken(token);
        if (!counters || m_bCounterSeen) m_Result.wrongFormat = true;
        if (!counters) return false;
        m_bCounterSeen = true;
        if (counters->second == 0) {
            Put("[" + LowDigits(m_Counter1, counters->first) + "]", counters->first);
        } else {
            Put("[" + LowDigits(m_Counter2, counters->first) + "." + LowDigits(m_Counter1, counters->second) + "]",
                counters->first + 1 + counters->second);
        }
        return true;
    }
    void Put(const std::string& text, int width) {
        m_Result.text += text;
        m_nPrinted += width;
    }

    const int m_Counter1, m_Counter2;
    const bool m_BackslashIsByte;
    ImprinterText m_Result;
    int m_nPrinted = 0;
    bool m_bCounterSeen = false;
};
} // namespace

ImprinterText EndorserStringC::ToScannerString(const std::string& text, int counter1, int counter2) {
    enum { ByLanguage, TwoBackslashes, OneByte };
    constexpr int Japanese = 0x11;
    const int backslash = driver.EndorserBackSlashChar;
    const bool isByte =
        backslash == OneByte || (backslash == ByLanguage && PrimaryLanguage(isis::GetLanguage()) == Japanese);
    return Converter(counter1, counter2, isByte).Convert(text.c_str());
}
