// The driver tells of a page only which side it shows. Its sheet and its window follow from the order of the pages.
#pragma once
#include <string>

namespace host {

struct PageNumber {
    int sheet = 0;
    bool back = false;
    int window = 1;

    std::string Describe() const; // "page 1 front", "page 1 front, window 2"
    std::string FileName() const; // "page-001-front", "page-001-front-2"
};

// The highest number that files of the folder have behind this beginning of their names, "page-"; 0: there are none
int HighestNumber(const std::string& folder, const std::string& beginning);

struct SheetLayout {
    bool backFirst = false;
    bool sidesAreSkipped = false; // then nothing tells whether two sides are of one sheet: each gets its own number
    int frontWindows = 1, backWindows = 1;
};

class PageCounter {
public:
    explicit PageCounter(const SheetLayout& layout, int lastSheet = 0) : m_Layout(layout), m_Last{lastSheet} {}
    PageNumber Next(bool back);
    void EndSheet() { m_bSheetIsOpen = false; } // at a separator

private:
    SheetLayout m_Layout;
    PageNumber m_Last;
    bool m_bSheetIsOpen = false;
};

} // namespace host
