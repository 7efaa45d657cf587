// For clang-tidy 14, which cannot read the library's own std::source_location
#pragma once
#include <cstdint>
#include <source_location>
#ifndef __cpp_lib_source_location
namespace std {
struct source_location {
    static constexpr source_location current(const char* file = __builtin_FILE(),
                                             const char* function = __builtin_FUNCTION(),
                                             uint_least32_t line = __builtin_LINE()) noexcept {
        return {file, function, line};
    }
    constexpr const char* file_name() const noexcept { return m_File; }
    constexpr const char* function_name() const noexcept { return m_Function; }
    constexpr uint_least32_t line() const noexcept { return m_Line; }
    const char* m_File = "";
    const char* m_Function = "";
    uint_least32_t m_Line = 0;
};
} // namespace std
#endif
