#include "driver/FilterProcess/libraries/width_detect.h"
#include "driver/tag_ids.h"
#include <algorithm>

int CWidthDetect::GetTagId() const { return TagId::TagAutoSize; }

bool CWidthDetect::Detect(const IMAGEINFO& image) {
    const korip::Area* const found = m_pDetect(&image, &m_Record);
    m_Area = m_DefaultArea;
    if (found && found->width != 0) m_Area.x = found->x, m_Area.width = found->width;
    if (found && found->height != 0) m_Area.y = found->y, m_Area.height = found->height;
    return found != nullptr;
}

void CWidthDetect::Inflate(int dx, int dy) {
    m_Area = {m_Area.x - dx, m_Area.y - dy, m_Area.width + 2 * dx, m_Area.height + 2 * dy};
}

void CWidthDetect::ClipTo(const ImageArea& bounds) {
    const int left = std::max(m_Area.x, bounds.x), right = std::min(m_Area.x + m_Area.width, bounds.x + bounds.width);
    const int top = std::max(m_Area.y, bounds.y), bottom = std::min(m_Area.y + m_Area.height, bounds.y + bounds.height);
    m_Area = {left, top, right - left, bottom - top};
}
