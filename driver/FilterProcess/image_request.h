// What a step asks of an image: its form, and the images that are made for it beside the page
#pragma once
#include "KorClassLib/page_param_entry.h"
#include <vector>

// asFed: as the sheet lies in the scanner, orientation settings do not count.
// keepPixelBytes: text enhancement does not count. A number of 0 means the tag's value.
struct ImageForm {
    int resolution = 0;
    bool asFed = false, keepPixelBytes = false;
    int samples = 0, bits = 0;
};

// The images that one page must give; an equal request is served once
class CFilterParams {
public:
    int GetCount() const { return static_cast<int>(m_Entries.size()); }
    bool IsEmpty() const { return m_Entries.empty(); }
    void AddRequest(const ImageRequest& request, int tagId);
    CPageParamEntry* FindTag(int tagId);

private:
    std::vector<std::unique_ptr<CPageParamEntry>> m_Entries;
};
