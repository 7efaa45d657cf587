// Writes pages as files: one each, or one for all of them. What lies in the folder stays.
#pragma once
#include "host/page.h"
#include "host/page_numbers.h"
#include <memory>

namespace host {

class PageWriter {
public:
    virtual ~PageWriter() = default;
    virtual void Write(const Page& page, const PageNumber& number) = 0;
    virtual int LastSheet() const { return 0; } // of the scans before: the next one needs another number
    virtual void Finish() {}                    // after the last page of a job
    static std::unique_ptr<PageWriter> Create(const std::string& format, const std::string& folder); // null: unknown
};

} // namespace host
