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

constexpr ImageRequest BiLevelRequest(int resolution) {
    return {.lBps = 1, .lSpp = 1, .lXResolution = resolution, .lYResolution = resolution, .lDither = 0};
}

class CFilterParams;

// A detector or filter that may want a copy of the page in a form of its own
class CFilterRequest {
public:
    CFilterRequest() = default;
    CFilterRequest(const CFilterRequest&) = delete;
    virtual ~CFilterRequest(); // takes back the request whose image it was lent

    virtual bool IsRequired() const { return false; }
    virtual ImageRequest GetParam() const { return {}; }
    virtual int GetTagId() const { return 0; }

    // Lends its own image if the requests hold one; they must then outlive this object. Else the page itself.
    // No scan needs it.
    CImageInfo* GetFilterImage(CFilterParams* requests, CImageInfo* page);

private:
    CFilterParams* m_pLender = nullptr;
    int m_lLentTagId = 0; // the destructor can no longer ask GetTagId
};

// The images that one page must give; an equal request is served once. An entry owns its image.
class CFilterParams {
public:
    int GetCount() const { return static_cast<int>(m_Entries.size()); }
    bool IsEmpty() const { return m_Entries.empty(); }
    void AddRequest(const ImageRequest& request, int tagId);
    void AddRequester(const CFilterRequest& requester);

    // By position, below the count
    const ImageRequest& GetParam(int index) const { return m_Entries.at(index)->GetParam(); }
    CImageInfo* GetPage(int index) const { return GetParam(index).pPage; }
    bool HasPage(int index) const { return GetPage(index) != nullptr; }
    void SetPage(int index, ImagePtr page) { m_Entries.at(index)->SetPage(std::move(page)); }
    bool EntryHasTag(int index, int tagId) const { return m_Entries.at(index)->HasTag(tagId); }

    // By the tag that asked; null when there is no such entry or no image
    CPageParamEntry* FindTag(int tagId) const;
    bool HasTag(int tagId) const { return FindTag(tagId) != nullptr; }
    ImagePtr TakePageByTag(int tagId); // for work that may outlast the list

    // No scan needs these
    const CNodeList<int>& GetTagList(int index) const { return m_Entries.at(index)->GetIdList(); }
    int GetTagCount(int index) const { return GetTagList(index).GetCount(); }
    const ImageRequest* GetParamByTag(int tagId) const;
    CImageInfo* GetPageByTag(int tagId) const;
    void SetPageByTag(int tagId, ImagePtr page); // an image that nobody asked for is dropped
    bool RemoveRequest(int tagId);               // an entry goes with its last request; false: there was none

private:
    struct TracedDelete {
        void operator()(CPageParamEntry* entry) const;
    };
    using EntryPtr = std::unique_ptr<CPageParamEntry, TracedDelete>;
    CPageParamEntry* FindParam(const ImageRequest& request) const;

    std::vector<EntryPtr> m_Entries;
};
