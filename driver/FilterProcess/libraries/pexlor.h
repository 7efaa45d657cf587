// Straightens whole pages. The library keeps its results for the whole process: see the lock in skew_correction.cpp.
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/pexlor.h"
#include <optional>

struct StraightPaper { // what the library tells of the paper that it has turned
    int width = 0, height = 0;
    double slant = 0;            // degrees
    std::optional<POINT> corner; // where it began in the source; none: not every library tells
};

class CPexlor : public CFilter {
public:
    CPexlor() : CFilter("CPexlor", pexlor::FileName) {}

    int QueryMode() { return m_lMode = pxl_modeset(pexlor::QueryMode); }
    int SetMode(const CImageInfo& page, bool straighten);
    void SetPage(const ImageArea& page, bool isBox);              // where it lies in the next source
    int RemoveSlant(CImageInfo& destination, CImageInfo& source); // of the same form, black as 0; answers 0 when done
    int Process(CImageInfo& destination, CImageInfo& source) override { return RemoveSlant(destination, source); }

    // Of the last page
    double GetSlant() const { return get_slant(); }
    StraightPaper GetPaper() const;

private:
    Import<pexlor::pex_lor> pex_lor{m_Library};
    Import<pexlor::get_slant> get_slant{m_Library};
    Import<pexlor::pxl_getwidth> pxl_getwidth{m_Library};
    Import<pexlor::pxl_getheight> pxl_getheight{m_Library};
    Import<pexlor::pxl_modeset> pxl_modeset{m_Library};
    Import<pexlor::pxl_getinfo> pxl_getinfo{m_Library};
    const ExportPointer<pexlor::pxl_setpage> m_pSetPage = m_Library.GetProc(pexlor::pxl_setpage, false);
    const ExportPointer<pexlor::pxl_getcorner> m_pGetCorner = m_Library.GetProc(pexlor::pxl_getcorner, false);
    int m_lMode = 0;
};
