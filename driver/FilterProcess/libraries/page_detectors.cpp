#include "driver/FilterProcess/libraries/page_detectors.h"
#include "driver/tag_ids.h"
#include <algorithm>

CBlankPageDetect::CBlankPageDetect(int perMille, int slice, bool whiteIsZero)
    : m_Record{.slice = slice, .limit = short(perMille), .denominator = 1000, .invert = whiteIsZero} {}
int CBlankPageDetect::GetTagId() const { return TagId::TagBlankSkip; }

// For the library the flag means the opposite in grey.
bool CBlankPageDetect::IsBlank(const IMAGEINFO& image) const {
    korip::BlankPageRecord record = m_Record;
    if (image.lBps != 1) record.invert = !record.invert;
    return IsBlankPageEx2(&image, &record) != 0;
}

int CPatchCodeDetect::GetTagId() const { return TagId::PatchcodeEnable; }

static RECT BandAlong(int edge, POINT page, int side, int start, int end) {
    const auto fromFarEnd = [](int size, int distance) { return size - std::min(distance, size); };
    switch (edge) {
    case korip::RightEdge: return {fromFarEnd(page.x, end), side, fromFarEnd(page.x, start), fromFarEnd(page.y, side)};
    case korip::BottomEdge: return {side, fromFarEnd(page.y, end), fromFarEnd(page.x, side), fromFarEnd(page.y, start)};
    case korip::LeftEdge: return {start, side, std::min(end, page.x), fromFarEnd(page.y, side)};
    default: return {side, start, fromFarEnd(page.x, side), std::min(end, page.y)};
    }
}

const RECT* CPatchCodeDetect::SetSearchArea(POINT resolution, POINT page, const ImageArea& image, POINT margin) {
    int depth = 0, side = 0, start = 0;
    GetPatchSearchArea(resolution.x, resolution.y, &depth, &side, &start);
    const int end = start + depth + std::max(margin.y, 0);
    if (margin.y < 0) start = std::max(start + margin.y, 0);
    if (margin.x < 0) side = std::max(side + margin.x, 0);

    const RECT band = BandAlong(m_Record.edge, page, side, start, end);
    const RECT shown{std::max(band.left - image.x, 0), std::max(band.top - image.y, 0),
                     std::min(band.right - image.x, image.width), std::min(band.bottom - image.y, image.height)};
    if (shown.left >= shown.right || shown.top >= shown.bottom) return nullptr;
    return &(m_Record.area = shown);
}

int CPatchCodeDetect::Detect(const IMAGEINFO& image) { return DetectPatchCode(&image, &m_Record) ? 0 : m_Record.code; }
