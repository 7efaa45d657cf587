#include "driver/FilterProcess/image_request.h"
#include "driver/log/delete_trace.h"
#include <algorithm>

CFilterRequest::~CFilterRequest() {
    if (m_pLender) m_pLender->RemoveRequest(m_lLentTagId);
}

void CFilterParams::TracedDelete::operator()(CPageParamEntry* entry) const {
    TraceDelete("FilterProcess", "node->tData", entry);
    TraceDelete("FilterProcess", "m_Param.pPage", entry->GetParam().pPage);
    delete entry;
}

CPageParamEntry* CFilterParams::FindParam(const ImageRequest& request) const {
    const auto entry = std::ranges::find_if(m_Entries, [&](const auto& each) { return each->IsSameParam(request); });
    return entry == m_Entries.end() ? nullptr : entry->get();
}

void CFilterParams::AddRequest(const ImageRequest& request, int tagId) {
    if (tagId == 0) return;
    CPageParamEntry* entry = FindParam(request);
    if (!entry) {
        entry = m_Entries.emplace_back(EntryPtr(new CPageParamEntry)).get();
        entry->SetParam(request);
    }
    entry->AddId(tagId);
}

void CFilterParams::AddRequester(const CFilterRequest& requester) {
    if (requester.IsRequired()) AddRequest(requester.GetParam(), requester.GetTagId());
}

CPageParamEntry* CFilterParams::FindTag(int tagId) const {
    const auto entry = std::ranges::find_if(m_Entries, [=](const auto& each) { return each->HasTag(tagId); });
    return entry == m_Entries.end() ? nullptr : entry->get();
}

ImagePtr CFilterParams::TakePageByTag(int tagId) {
    CPageParamEntry* const entry = FindTag(tagId);
    return entry ? entry->TakePage() : nullptr;
}

// ---- No scan needs these ----

CImageInfo* CFilterRequest::GetFilterImage(CFilterParams* requests, CImageInfo* page) {
    CImageInfo* const own = requests ? requests->GetPageByTag(GetTagId()) : nullptr;
    if (!own) return page;
    m_pLender = requests;
    m_lLentTagId = GetTagId();
    return own;
}

const ImageRequest* CFilterParams::GetParamByTag(int tagId) const {
    const CPageParamEntry* const entry = FindTag(tagId);
    return entry ? &entry->GetParam() : nullptr;
}

CImageInfo* CFilterParams::GetPageByTag(int tagId) const {
    const ImageRequest* const request = GetParamByTag(tagId);
    return request ? request->pPage : nullptr;
}

void CFilterParams::SetPageByTag(int tagId, ImagePtr page) {
    if (CPageParamEntry* const entry = FindTag(tagId)) entry->SetPage(std::move(page));
}

bool CFilterParams::RemoveRequest(int tagId) {
    CPageParamEntry* const entry = FindTag(tagId);
    if (!entry) return false;
    entry->RemoveTag(tagId);
    std::erase_if(m_Entries, [](const auto& each) { return each->GetIdCount() == 0; });
    return true;
}
