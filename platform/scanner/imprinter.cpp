#include "platform/scanner/imprinter.h"

#include <algorithm>
#include <cstdio>
#include <string_view>
#include <utility>

namespace platform {
namespace {

constexpr std::size_t TextStart = 6;
constexpr std::size_t TextSize = 64;
constexpr std::size_t CounterRules[] = {77, 82};
constexpr char PrintedBackslash = 0x7F;
constexpr std::string_view Tokens[] = {"TIME", "MDY", "DMY", "YMD"};

// When a counter goes up or starts again.
constexpr int AtNewFile = 0;
constexpr int AtEveryPage = 3;

// "[counter 1]" or "[counter 2.counter 1]": where the digits lie in the text. Empty: there is no such counter.
struct Digits {
    std::size_t begin = 0;
    std::size_t end = 0;
};
struct CounterField {
    std::size_t bracket = std::string::npos;
    Digits counters[2];
};

std::string_view TokenAt(std::string_view text, std::size_t position) {
    for (const std::string_view token : Tokens) {
        if (text.substr(position).starts_with(token)) {
            return token;
        }
    }
    return {};
}

CounterField FindCounters(std::string_view text) {
    const auto digitsFrom = [text](std::size_t begin) {
        return Digits{begin, std::min(text.find_first_not_of("0123456789", begin), text.size())};
    };
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\') {
            ++i; // a plain bracket or backslash
        } else if (text[i] == '[') {
            const Digits first = digitsFrom(i + 1);
            if (first.end == first.begin || first.end == text.size()) {
                continue;
            }
            if (text[first.end] == ']') {
                return {i, {first, {}}};
            }
            const Digits second = digitsFrom(first.end + 1);
            if (text[first.end] == '.' && second.end > second.begin && second.end < text.size() &&
                text[second.end] == ']') {
                return {i, {second, first}};
            }
        }
    }
    return {};
}

// The number of digits stays: 99 is followed by 00.
void SetCounter(std::string& text, Digits digits, std::uint64_t value) {
    for (std::size_t i = digits.end; i > digits.begin; value /= 10) {
        text[--i] = static_cast<char>('0' + value % 10);
    }
}

std::uint64_t GetCounter(const std::string& text, Digits digits) {
    std::uint64_t value = 0;
    for (std::size_t i = digits.begin; i < digits.end; ++i) {
        value = value * 10 + static_cast<std::uint64_t>(text[i] - '0');
    }
    return value;
}

} // namespace

void Imprinter::PassSheet() {
    const bool fileBegins = std::exchange(newFile, false);
    if (!formsText) {
        return;
    }
    const auto due = [fileBegins](int when) { return when == AtEveryPage || (when == AtNewFile && fileBegins); };
    std::string text = Text();
    const CounterField field = FindCounters(text);
    const auto forEachCounter = [&](auto&& action) {
        for (std::size_t i = 0; i < std::size(field.counters); ++i) {
            if (field.counters[i].end > 0) {
                action(field.counters[i], page.data() + CounterRules[i]);
            }
        }
    };
    forEachCounter([&](Digits digits, const std::uint8_t* rules) {
        if (due(rules[2])) {
            SetCounter(text, digits, rules[3]);
        }
    });
    m_Printed = OnPaper(text);
    forEachCounter([&](Digits digits, const std::uint8_t* rules) {
        if (due(rules[0])) {
            SetCounter(text, digits, GetCounter(text, digits) + rules[1]);
        }
    });
    std::copy(text.begin(), text.end(), page.begin() + TextStart);
}

std::string Imprinter::Text() const {
    const auto begin = page.begin() + TextStart;
    return {begin, std::find(begin, begin + TextSize, 0)}; // no zero when all 64 bytes are used
}

std::string Imprinter::OnPaper(const std::string& text) const {
    const std::size_t bracket = FindCounters(text).bracket;
    std::string paper;
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] == '\\' && i + 1 < text.size()) {
            const std::string_view token = TokenAt(text, i + 1);
            if (token.empty()) {
                paper += text[++i] == '\\' ? PrintedBackslash : text[i];
            } else {
                paper += DateOrTime(token);
                i += token.size();
            }
        } else if (i == bracket) {
            const std::size_t end = text.find(']', i);
            paper.append(text, i + 1, end - i - 1);
            i = end;
        } else {
            paper += text[i];
        }
    }
    return paper;
}

std::string Imprinter::DateOrTime(std::string_view token) const {
    const int year = clock[0] << 8 | clock[1];
    char text[24];
    if (token == "TIME") {
        std::snprintf(text, sizeof text, "%02d:%02d:%02d", clock[4], clock[5], clock[6]);
    } else if (token == "MDY") {
        std::snprintf(text, sizeof text, "%02d/%02d/%04d", clock[2], clock[3], year);
    } else if (token == "DMY") {
        std::snprintf(text, sizeof text, "%02d/%02d/%04d", clock[3], clock[2], year);
    } else {
        std::snprintf(text, sizeof text, "%04d/%02d/%02d", year, clock[2], clock[3]);
    }
    return text;
}

} // namespace platform
