#include "driver/FilterProcess/libraries/width_detect.h"
#include "driver/tag_ids.h"
#include <algorithm>
#include <cmath>

int CWidthDetect::GetTagId() const { return TagId::TagAutoSize; }

bool CWidthDetect::Detect(const IMAGEINFO& image) {
    const korip::Area* const found = m_pDetect(&image, &m_Record);
    if (m_pGetEdges) m_pGetEdges(&m_Edges);
    m_Area = m_DefaultArea;
    if (found && found->width != 0) m_Area.x = found->x, m_Area.width = found->width;
    if (found && found->height != 0) m_Area.y = found->y, m_Area.height = found->height;
    return found != nullptr;
}

std::pair<int, int> CWidthDetect::GetColumns(int line) const {
    const auto& [slope, left, right, top, bottom] = m_Edges;
    const double y = line + 0.5, atTop = (y - top) / slope, atBottom = (y - bottom) / slope;
    const double first = std::max({1.0 * m_Area.x, left - slope * y, slope > 0 ? atBottom : atTop});
    const double end = std::min({1.0 * m_Area.x + m_Area.width, right - slope * y, slope > 0 ? atTop : atBottom});
    if (first >= end) return {};
    return {int(std::lround(first)), int(std::lround(end))};
}

void CWidthDetect::KeepHead(const ImageArea& page, bool isInCorner) {
    const int head = m_Area.y - page.y, end = m_Area.x + m_Area.width, pageEnd = page.x + page.width;
    if (head <= 0) return;
    // Dark print also hides the corner with which a crooked side reaches the page's border.
    const double ground = page.width / 50.0 + std::abs(m_Edges.slope) * head;
    const int left = m_Area.x - page.x, right = pageEnd - end;
    const bool isAsWide = left <= ground && right <= ground;
    // A dark frame is no wider at the side than above. Farther in lies a light field on dark paper.
    const bool beginsInCorner = isInCorner && left <= std::max(ground, 1.0 * head);
    if (!isAsWide && !beginsInCorner) return;
    m_Edges.top -= float(head);
    m_Area.y = page.y;
    m_Area.height += head;
    if (!IsCrooked()) return;
    m_Area.x = std::min(m_Area.x, page.x);
    m_Area.width = std::max(end, pageEnd) - m_Area.x;
}

void CWidthDetect::Inflate(int dx, int dy) {
    m_Edges.left -= float(dx), m_Edges.right += float(dx), m_Edges.top -= float(dy), m_Edges.bottom += float(dy);
    m_Area = {m_Area.x - dx, m_Area.y - dy, m_Area.width + 2 * dx, m_Area.height + 2 * dy};
}

void CWidthDetect::ClipTo(const ImageArea& bounds) {
    const int left = std::max(m_Area.x, bounds.x), right = std::min(m_Area.x + m_Area.width, bounds.x + bounds.width);
    const int top = std::max(m_Area.y, bounds.y), bottom = std::min(m_Area.y + m_Area.height, bounds.y + bounds.height);
    m_Area = {left, top, right - left, bottom - top};
}
