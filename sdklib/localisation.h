// Texts for the user in the host's language
#pragma once
#include <cstddef>
#include <string>

class SDKDriverBaseC;

struct LocaleContextGuard {
    explicit LocaleContextGuard(SDKDriverBaseC* driver);
    LocaleContextGuard(const LocaleContextGuard&) = delete;
    ~LocaleContextGuard();
    SDKDriverBaseC* const m_pDriver;
};

std::string Translate(SDKDriverBaseC* driver, const std::string& english);
std::string TranslateFormat(SDKDriverBaseC* driver, const char* english, ...); // a translation with other conversions is refused
void CopyStringTruncated(char* destination, const char* source, size_t size); // texts of the host; always terminated
