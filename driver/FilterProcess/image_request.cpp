#include "driver/FilterProcess/image_request.h"
#include <algorithm>

void CFilterParams::AddRequest(const ImageRequest& request, int tagId) {
    if (tagId == 0) return;
    auto entry = std::ranges::find_if(m_Entries, [&](const auto& known) { return known->IsSameParam(request); });
    if (entry == m_Entries.end()) {
        entry = m_Entries.insert(entry, std::make_unique<CPageParamEntry>());
        (*entry)->SetParam(request);
    }
    (*entry)->AddId(tagId);
}

CPageParamEntry* CFilterParams::FindTag(int tagId) {
    for (const auto& entry : m_Entries)
        for (const int id : entry->GetIdList())
            if (id == tagId) return entry.get();
    return nullptr;
}
