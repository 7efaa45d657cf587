#include "driver/FilterProcess/image_request.h"
#include <algorithm>

CFilterRequest::~CFilterRequest() {
    if (m_pLender) m_pLender->RemoveRequest(m_lLentTagId);
}

CImageInfo* CFilterRequest::GetFilterImage(CFilterParams* requests, CImageInfo* page) {
    CImageInfo* const own = requests ? requests->GetPageByTag(GetTagId()) : nullptr;
    if (!own) return page;
    m_pLender = requests;
    m_lLentTagId = GetTagId();
    return own;
}

void CFilterParams::AddRequest(const ImageRequest& request, int tagId) {
    if (tagId == 0) return;
    auto entry = std::ranges::find_if(m_Entries, [&](const auto& known) { return known->IsSameParam(request); });
    if (entry == m_Entries.end()) {
        entry = m_Entries.insert(entry, std::make_unique<CPageParamEntry>());
        (*entry)->SetParam(request);
    }
    (*entry)->AddId(tagId);
}

void CFilterParams::AddRequester(const CFilterRequest& requester) {
    if (requester.IsRequired()) AddRequest(requester.GetParam(), requester.GetTagId());
}

bool CFilterParams::RemoveRequest(int tagId) {
    CPageParamEntry* const entry = FindTag(tagId);
    if (!entry) return false;
    entry->RemoveTag(tagId);
    std::erase_if(m_Entries, [](const auto& each) { return each->GetIdCount() == 0; });
    return true;
}

CPageParamEntry* CFilterParams::FindTag(int tagId) const {
    const auto entry = std::ranges::find_if(m_Entries, [=](const auto& each) { return each->HasTag(tagId); });
    return entry == m_Entries.end() ? nullptr : entry->get();
}

CImageInfo* CFilterParams::GetPageByTag(int tagId) const {
    const CPageParamEntry* const entry = FindTag(tagId);
    return entry ? entry->GetParam().pPage : nullptr;
}

ImagePtr CFilterParams::TakePageByTag(int tagId) {
    CPageParamEntry* const entry = FindTag(tagId);
    return entry ? entry->TakePage() : nullptr;
}
