// Straightens whole pages. The library keeps its results for the whole process: see the lock in skew_correction.cpp.
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/pexlor.h"

class CPexlor : public CFilter {
public:
    CPexlor() : CFilter("CPexlor", pexlor::FileName) {}

    int QueryMode() { return m_lMode = pxl_modeset(pexlor::QueryMode); }
    int SetMode(const CImageInfo& page, bool straighten);
    void SetPage(const ImageArea& page, bool isBox);              // where it lies in the next source
    int RemoveSlant(CImageInfo& destination, CImageInfo& source); // of the same form, black as 0; answers 0 when done
    int Process(CImageInfo& destination, CImageInfo& source) override { return RemoveSlant(destination, source); }

    // The paper of the last page
    double GetSlant() const { return get_slant(); }
    const pexlor::Info& GetInfo() const { return m_Info; }

private:
    Import<pexlor::pex_lor> pex_lor{m_Library};
    Import<pexlor::get_slant> get_slant{m_Library};
    Import<pexlor::pxl_modeset> pxl_modeset{m_Library};
    Import<pexlor::pxl_getinfo> pxl_getinfo{m_Library};
    const ExportPointer<pexlor::pxl_setpage> m_pSetPage = m_Library.GetProc(pexlor::pxl_setpage, false);
    int m_lMode = 0;
    pexlor::Info m_Info;
};
