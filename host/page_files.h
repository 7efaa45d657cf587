// Writes pages as files: one each, or one for all of them
#pragma once
#include "host/page.h"
#include "host/page_numbers.h"
#include <memory>

namespace host {

class PageWriter {
public:
    virtual ~PageWriter() = default;
    virtual std::string Write(const Page& page, const PageNumber& number) = 0; // the name of its file in the folder
    virtual void Finish() {}                                                   // after the last page
    static std::unique_ptr<PageWriter> Create(const std::string& format, const std::string& folder); // null: unknown
};

} // namespace host
