#include "host/page_numbers.h"
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <filesystem>

namespace host {

std::string PageNumber::Describe() const {
    return "page " + std::to_string(sheet) + (back ? " back" : " front") +
           (window > 1 ? ", window " + std::to_string(window) : "");
}

std::string PageNumber::FileName() const {
    char name[32];
    std::snprintf(name, sizeof name, "page-%03d-%s", sheet, back ? "back" : "front");
    return name + (window > 1 ? '-' + std::to_string(window) : "");
}

int HighestNumber(const std::string& folder, const std::string& beginning) {
    int highest = 0;
    for (const auto& file : std::filesystem::directory_iterator(folder)) {
        const std::string name = file.path().filename();
        int number = 0;
        if (name.starts_with(beginning)) std::from_chars(&name[beginning.size()], &name[name.size()], number);
        highest = std::max(highest, number);
    }
    return highest;
}

PageNumber PageCounter::Next(bool back) {
    const int windows = back ? m_Layout.backWindows : m_Layout.frontWindows;
    if (m_bSheetIsOpen && back == m_Last.back && m_Last.window < windows) {
        ++m_Last.window;
        return m_Last;
    }
    const bool isSecondSide = back != m_Last.back && back != m_Layout.backFirst;
    const bool isSameSheet = m_bSheetIsOpen && isSecondSide && !m_Layout.sidesAreSkipped;
    m_bSheetIsOpen = true;
    return m_Last = {isSameSheet ? m_Last.sheet : m_Last.sheet + 1, back};
}

} // namespace host
