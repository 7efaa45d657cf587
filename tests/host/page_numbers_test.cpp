#include "host/page_numbers.h"
#include <gtest/gtest.h>

TEST(PageNumbers, FollowFromTheOrderOfTheSides) {
    const struct {
        host::SheetLayout layout;
        std::string sides; // front, back, or a separator
        const char* names;
    } cases[] = {
        {{}, "ffb", "001-front 002-front 002-back "},
        {{}, "bb", "001-back 002-back "},
        {{.backFirst = true}, "bfbf", "001-back 001-front 002-back 002-front "},
        {{.frontWindows = 2}, "fff", "001-front 001-front-2 002-front "},
        {{.backWindows = 2}, "fbbfb", "001-front 001-back 001-back-2 002-front 002-back "},
        {{}, "f|b", "001-front 002-back "},
        {{.sidesAreSkipped = true}, "fbf", "001-front 002-back 003-front "}}; // the back may be of a later sheet
    for (const auto& [layout, sides, expected] : cases) {
        host::PageCounter counter(layout);
        std::string names;
        for (const char side : sides)
            if (side == '|')
                counter.EndSheet();
            else
                names += counter.Next(side == 'b').FileName().substr(std::size("page")) + ' ';
        EXPECT_EQ(names, expected);
    }
}
