#pragma once
#include <cstdio>
#include <span>
#include <string>

// "1B 00 2F"
inline std::string ToHex(std::span<const unsigned char> bytes) {
    std::string text;
    char digits[4];
    for (const unsigned char byte : bytes) {
        std::snprintf(digits, sizeof digits, text.empty() ? "%02X" : " %02X", byte);
        text += digits;
    }
    return text;
}
