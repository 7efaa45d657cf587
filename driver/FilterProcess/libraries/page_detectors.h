// korip's detectors of blank pages and patch codes. Each object serves one question; one made without values only tells
// which image it needs.
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/korip_page_tests.h"

class CBlankPageDetect : public CDetectBase {
public:
    CBlankPageDetect() = default;
    CBlankPageDetect(int perMille, int slice, bool whiteIsZero);
    int GetTagId() const override;
    bool IsBlank(const IMAGEINFO& image) const;

private:
    Import<korip::IsBlankPageEx2> IsBlankPageEx2{m_Library};
    korip::BlankPageRecord m_Record;
};

class CPatchCodeDetect : public CDetectBase {
public:
    CPatchCodeDetect() = default;
    CPatchCodeDetect(int edge, int allowedCodes) : m_Record{.edge = edge, .allowed = allowedCodes} {}
    int GetTagId() const override;

    // The band along the page's edge, as far as the image shows it, in the image's pixels; null: the image shows none.
    // `image` is its place on the page. A margin below 0 widens the band, a y margin above 0 deepens it.
    const RECT* SetSearchArea(POINT resolution, POINT page, const ImageArea& image, POINT margin);
    void SetThreshold(int threshold) { m_Record.threshold = threshold; }
    int Detect(const IMAGEINFO& image); // the library's code, or 0

private:
    Import<korip::DetectPatchCode> DetectPatchCode{m_Library};
    Import<korip::GetPatchSearchArea> GetPatchSearchArea{m_Library};
    korip::PatchRecord m_Record;
};
