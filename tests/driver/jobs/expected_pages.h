// What the sheets of a stack should give in a job, worked out from their measures alone
#pragma once
#include "tests/driver/jobs/job.h"

// The first difference; empty: none. The add-on text counts the sheets that were scanned before, too.
std::string FaultOfPages(const Job& job, const Stack& stack, const std::vector<host::Page>& pages, int sheetsBefore);
