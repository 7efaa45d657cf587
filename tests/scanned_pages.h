// The pages that a host gets, and what is on them
#pragma once
#include "host/page.h"
#include "platform/scanner/sheets.h"

std::vector<host::Page> ReadAll(host::PageReader& reader); // until the feeder is empty

// A byte for each sample, 0 is black. Throws unless the data are what the page's description says.
platform::Bitmap PictureOf(const host::Page& page);
