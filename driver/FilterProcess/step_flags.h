// Which part of its page a filter step is given
#pragma once

enum FilterStepFlags : int {
    FirstBlock = 1,
    LastBlock = 2,
    WholePage = 4, // as the scanner delivered it, with the lines above the page
    AllOfPage = FirstBlock | LastBlock | WholePage
};

// Also true of a page that came in a single block
constexpr bool IsWholePage(int flags) { return (flags & FirstBlock) && (flags & LastBlock); }
// A filter that has held lines back gives them out now
constexpr bool EndsSeveralBlocks(int flags) { return !(flags & FirstBlock) && (flags & LastBlock); }
