// Pages through the whole driver, read into one buffer as a host would
#pragma once
#include "host/driver.h"
#include "platform/scanner/sheets.h"
#include <utility>

namespace bench {

class PageScan {
public:
    using Settings = std::vector<std::pair<std::string, std::string>>; // name and value, as `scan` takes them

    PageScan(const Settings& settings, size_t pageBytes, platform::Sheet sheet = {});
    void ReadStack(int pages); // throws unless each has the size
    void ReadPage() { ReadStack(1); }
    double GetPeakPages(); // the memory that reading a page takes, in pages

    std::vector<unsigned char> page;

private:
    void ReadNextPage();

    const platform::Sheet m_Sheet;
    std::unique_ptr<host::Driver> m_Driver;
};

} // namespace bench
