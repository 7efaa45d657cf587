#include "driver/FilterProcess/libraries/pexlor.h"

int CPexlor::SetMode(const CImageInfo& page, bool straighten) {
    QueryMode();
    const int kind = page.GetBitsPerPixel() == 1 ? pexlor::BiLevel : pexlor::MultiLevel;
    return m_lMode = pxl_modeset(straighten ? kind + pexlor::Straighten : kind);
}

void CPexlor::SetPage(const ImageArea& page, bool isBox) {
    if (m_pSetPage) m_pSetPage(page.x, page.y, page.width, page.height, isBox);
}

int CPexlor::RemoveSlant(CImageInfo& destination, CImageInfo& source) {
    constexpr int DeskewParameter = 50;
    const bool hasPlanes = source.GetBitsPerPixel() == 24 && source.GetRGBOrder() == 1;
    const int result =
        pex_lor(source.GetBuffer(), destination.GetBuffer(), source.Sync(), source.GetWidth(), source.GetHeight(),
                hasPlanes ? pexlor::DepthOfPlanes : source.GetBitsPerPixel(), DeskewParameter);
    pexlor::Info info;
    pxl_getinfo(&info);
    return result;
}

StraightPaper CPexlor::GetPaper() const {
    StraightPaper paper{pxl_getwidth(), pxl_getheight(), GetSlant(), {}};
    if (m_pGetCorner) {
        POINT& corner = paper.corner.emplace();
        m_pGetCorner(&corner.x, &corner.y);
    }
    return paper;
}
