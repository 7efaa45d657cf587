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
// A translation with other conversions than the English text is not used.
std::string TranslateFormat(SDKDriverBaseC* driver, const char* english, ...) __attribute__((format(printf, 2, 3)));
void CopyStringTruncated(char* destination, const char* source, size_t size); // texts of the host; always terminated
