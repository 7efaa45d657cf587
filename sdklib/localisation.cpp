#include "sdklib/localisation.h"
#include "KorClassLib/plain_numbers.h"
#include "platform/isis.h"
#include "platform/windows.h"
#include "sdklib/driver_base.h"
#include <cstdarg>
#include <cstring>

LocaleContextGuard::LocaleContextGuard(SDKDriverBaseC* driver) : m_pDriver(driver) {
    if (driver && driver->m_nLocaleNesting++ == 0) isis::SetLocalisationContext(driver->m_szModuleName.c_str());
}
LocaleContextGuard::~LocaleContextGuard() {
    if (m_pDriver && --m_pDriver->m_nLocaleNesting == 0) isis::SetLocalisationContext(nullptr);
}

std::string Translate(SDKDriverBaseC* driver, const std::string& english) {
    LocaleContextGuard context(driver);
    int length = 0;
    const char* const translation = isis::FindTranslation(english.c_str(), &length);
    if (!translation) return english;
    std::string text(length, '\0');
    isis::CopyTranslation(text.data(), translation, length);
    return text;
}

// "%3d of %s %%" gives "%3d%s".
static std::string ConversionsOf(const char* format) {
    std::string conversions;
    while ((format = std::strchr(format, '%')) != nullptr) {
        const size_t length = 1 + std::strspn(format + 1, "0123456789.-+ #*hlqjzt");
        if (format[length] == 0) return conversions + "%";
        if (format[length] != '%') conversions.append(format, length + 1);
        format += length + 1;
    }
    return conversions;
}

std::string TranslateFormat(SDKDriverBaseC* driver, const char* english, ...) {
    const std::string translation = Translate(driver, english);
    const bool usable = ConversionsOf(translation.c_str()) == ConversionsOf(english);
    const char* const format = usable ? translation.c_str() : english;

    const PlainNumbers scope;
    va_list arguments, again;
    va_start(arguments, english);
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    std::string text(std::max(length, 0), '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    va_end(arguments);
    return text;
}

void CopyStringTruncated(char* destination, const char* source, size_t size) {
    if (size == 0) return;
    const char* end = source;
    while (*end != 0) { // whole characters only
        const char* const next = CharNextA(end);
        if (static_cast<size_t>(next - source) >= size) break;
        end = next;
    }
    std::memmove(destination, source, end - source);
    destination[end - source] = 0;
}
