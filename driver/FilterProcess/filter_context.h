// What the filter steps of one thread keep from block to block of a page
#pragma once

struct FilterContext {
    bool bOpen = false;
};
