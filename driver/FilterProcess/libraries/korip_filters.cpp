#include "driver/FilterProcess/libraries/korip_filters.h"

CBinalise::CBinalise(korip::BinalizeMode mode, int brightness) : CBandFilter("CBinalise") {
    m_Record.lMode = mode;
    CreateBinalizeHandle(&m_Record);
    m_Record.lSlice = m_Record.lSecondSlice = BrightnessToSlicelevel(brightness);
}

int CMedian::Start(CImageInfo& destination, CImageInfo& source) {
    m_Record.lLevel = 0;
    return CBandFilter::Start(destination, source);
}

int CNPJudge::Judge(const CImageHistogram& histogram) const {
    korip::JudgeRecord record{.pBins = histogram.GetBins(), .dwBinCount = histogram.GetBinCount()};
    return NegaPosiJudge(&record) == korip::Positive ? 0 : 1;
}

int CAutoExposure::Compute(const CImageHistogram& histogram) {
    m_Record.pBins = histogram.GetBins();
    m_Record.dwBinCount = histogram.GetBinCount();
    return Hist2Brightness(&m_Record);
}
