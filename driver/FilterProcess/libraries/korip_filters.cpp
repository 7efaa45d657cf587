#include "driver/FilterProcess/libraries/korip_filters.h"

CBinalise::CBinalise(korip::BinalizeMode mode, int brightness) : CBandFilter("CBinalise") {
    SetMode(mode);
    SetBrightness(brightness);
}

int CBinalise::SetMode(int mode) {
    if (mode == KeepMode) return m_Record.lMode;
    ReleaseBinalizeHandle(&m_Record);
    m_Record.lMode = mode;
    CreateBinalizeHandle(&m_Record);
    return m_Record.lMode;
}

int CBinalise::SetBrightness(int brightness) {
    return m_Record.lSlice = m_Record.lSecondSlice = BrightnessToSlicelevel(brightness);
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
