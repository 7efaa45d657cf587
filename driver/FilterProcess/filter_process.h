// Where the driver meets the filter steps, which know nothing of it
#pragma once
#include "driver/FilterProcess/filter_context.h"
#include "KorClassLib/bytes.h"

class CLargeBuffer;
class CPageImageBuffer;
class SDK_DRIVERC;

// The work on one page, on any thread. Throws PixError::NoLibrary without the image library.
class FilterProcessScope {
public:
    FilterProcessScope(SDK_DRIVERC& driver, FilterParameter& parameter);
    FilterProcessScope(const FilterProcessScope&) = delete;
    ~FilterProcessScope();
    FilterContext& Context() { return m_Context; }

private:
    FilterContext m_Context;
};

void WriteToPage(CLargeBuffer& page, const char* logName, ConstBytes bytes, bool isLast);

// Filters the scanner's bytes in the buffer, once, and leaves the image in its pPage
void FilterPageData(SDK_DRIVERC& driver, CPageImageBuffer& page, FilterParameter& parameter);
