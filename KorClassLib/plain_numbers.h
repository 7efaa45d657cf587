// Texts that others read back do not follow the locale that the host program has set.
#pragma once
#include <locale.h>

// While it lives, this thread writes numbers with a decimal point.
class PlainNumbers {
public:
    PlainNumbers() : m_Before(uselocale(Plain())) {}
    PlainNumbers(const PlainNumbers&) = delete;
    ~PlainNumbers() { uselocale(m_Before); }

private:
    static locale_t Plain() {
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        return plain;
    }
    const locale_t m_Before;
};
