#include "driver/FilterProcess/libraries/korip_filters.h"

CBinalise::CBinalise(korip::BinalizeMode mode, int brightness) : CFilter("CBinalise"), m_Record{.lMode = mode} {
    CreateBinalizeHandle(&m_Record);
    m_Record.lSlice = m_Record.lSecondSlice = BrightnessToSlicelevel(brightness);
}
int CBinalise::Process(CImageInfo& destination, CImageInfo& source) {
    return Call(BinalizeRectEx, destination, source, m_Record);
}

int CMedian::Start(CImageInfo& destination, CImageInfo& source) {
    m_Record.lLevel = 0;
    return Call(MedianFuncStart, destination, source, m_Record);
}
int CMedian::Continue(CImageInfo& destination, CImageInfo& source) {
    return Call(MedianFuncCont, destination, source, m_Record);
}
int CMedian::Finish(CImageInfo& destination, CImageInfo& source) {
    return Call(MedianFuncFinish, destination, source, m_Record);
}
int CMedian::Process(CImageInfo& destination, CImageInfo& source) {
    return Call(MedianFunc, destination, source, m_Record);
}

int CBinFilter::Start(CImageInfo& destination, CImageInfo& source) {
    return Call(BinFilterStart, destination, source, m_Record);
}
int CBinFilter::Continue(CImageInfo& destination, CImageInfo& source) {
    return Call(BinFilterCont, destination, source, m_Record);
}
int CBinFilter::Finish(CImageInfo& destination, CImageInfo& source) {
    return Call(BinFilterEnd, destination, source, m_Record);
}
int CBinFilter::Process(CImageInfo& destination, CImageInfo& source) {
    return Call(BinFilter, destination, source, m_Record);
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
