// One request for an image of the page, and the ids of the tags that asked for it
#pragma once
#include "KorClassLib/image_info.h"
#include "KorClassLib/node_list.h"
#include <algorithm>
#include <cstring>
#include <utility>

struct ImageRequest {
    CImageInfo* pPage = nullptr; // the image made for it
    int lBps = -1, lSpp = -1, lWord3 = -1, lXResolution = -1, lYResolution = -1, lDither = -1, lWord7 = -1,
        lWord8 = -1; // -1: not given
};
static_assert(sizeof(void*) != 4 || sizeof(ImageRequest) == 36);

class CPageParamEntry {
public:
    CPageParamEntry() = default;
    ~CPageParamEntry() { delete m_Param.pPage; }
    CPageParamEntry(const CPageParamEntry&) = delete;
    CPageParamEntry& operator=(const CPageParamEntry&) = delete;

    void SetParam(const ImageRequest& request) { m_Param = request; }
    ImageRequest& GetParam() { return m_Param; }
    const ImageRequest& GetParam() const { return m_Param; }
    bool IsSameParam(const ImageRequest& request) const { return !std::memcmp(&m_Param, &request, sizeof m_Param); }
    ImagePtr TakePage() { return ImagePtr(std::exchange(m_Param.pPage, nullptr)); }
    void SetPage(ImagePtr page) { delete std::exchange(m_Param.pPage, page.release()); }

    void AddId(int id) { m_Ids.AddTail(id); }
    bool HasTag(int id) const { return std::ranges::find(m_Ids, id) != m_Ids.end(); }
    void RemoveTag(int id) { // once; it may have asked more often
        if (const auto node = std::ranges::find(m_Ids, id); node != m_Ids.end()) m_Ids.RemoveNode(node);
    }
    int GetIdCount() const { return m_Ids.GetCount(); }
    CNodeList<int>& GetIdList() { return m_Ids; }
    const CNodeList<int>& GetIdList() const { return m_Ids; }

private:
    ImageRequest m_Param{nullptr, 0, 0, 0, 0, 0, 0, 0, 0};
    CNodeList<int> m_Ids;
};
