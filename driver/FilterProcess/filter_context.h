// What the filter steps of one thread keep from block to block of a page
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include <memory>

struct FilterContext {
    std::unique_ptr<CFilter> pFilter; // holds the image library for as long as the context is open
    int lLines = 0;                   // of the present page
};
