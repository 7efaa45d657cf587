// The filters of korip, and its two judgements of a histogram
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "KorClassLib/image_histogram.h"
#include "platform/makers/korip_filters.h"

// Grey to 1 bit; a set bit is black
class CBinalise : public CFilter {
public:
    CBinalise(korip::BinalizeMode mode, int brightness); // 0 to 255: the higher, the more becomes black
    ~CBinalise() override { ReleaseBinalizeHandle(&m_Record); }
    int Start(CImageInfo& destination, CImageInfo& source) override { return Process(destination, source); }
    int Continue(CImageInfo& destination, CImageInfo& source) override { return Process(destination, source); }
    int Finish(CImageInfo& destination, CImageInfo& source) override { return Process(destination, source); }
    int Process(CImageInfo& destination, CImageInfo& source) override;

private:
    korip::BinalizeRecord m_Record;
    Import<korip::BinalizeRectEx> BinalizeRectEx{m_Library};
    Import<korip::CreateBinalizeHandle> CreateBinalizeHandle{m_Library};
    Import<korip::ReleaseBinalizeHandle> ReleaseBinalizeHandle{m_Library};
    Import<korip::BrightnessToSlicelevel> BrightnessToSlicelevel{m_Library};
};

// Start holds a line back and lowers the destination's height; Finish needs room for it.
class CMedian : public CFilter {
public:
    CMedian() : CFilter("CMedian") {}
    ~CMedian() override { ReleaseMedianFuncHandle(&m_Record); }
    int Start(CImageInfo& destination, CImageInfo& source) override;
    int Continue(CImageInfo& destination, CImageInfo& source) override;
    int Finish(CImageInfo& destination, CImageInfo& source) override;
    int Process(CImageInfo& destination, CImageInfo& source) override;

private:
    korip::MedianRecord m_Record;
    Import<korip::MedianFuncStart> MedianFuncStart{m_Library};
    Import<korip::MedianFuncCont> MedianFuncCont{m_Library};
    Import<korip::MedianFuncFinish> MedianFuncFinish{m_Library};
    Import<korip::MedianFunc> MedianFunc{m_Library};
    Import<korip::CreateMedianFuncHandle> CreateMedianFuncHandle{m_Library}; // the filter does it at first use
    Import<korip::ReleaseMedianFuncHandle> ReleaseMedianFuncHandle{m_Library};
};

// A line late, like the median
class CBinFilter : public CFilter {
public:
    explicit CBinFilter(int mode) : CFilter("CBinFilter"), m_Record{.lMode = mode} {} // bits of korip::BinFilterMode
    ~CBinFilter() override { ReleaseBinFilterHandle(&m_Record); }
    int Start(CImageInfo& destination, CImageInfo& source) override;
    int Continue(CImageInfo& destination, CImageInfo& source) override;
    int Finish(CImageInfo& destination, CImageInfo& source) override;
    int Process(CImageInfo& destination, CImageInfo& source) override;

private:
    korip::BinFilterRecord m_Record;
    Import<korip::BinFilterStart> BinFilterStart{m_Library};
    Import<korip::BinFilterCont> BinFilterCont{m_Library};
    Import<korip::BinFilterEnd> BinFilterEnd{m_Library};
    Import<korip::BinFilter> BinFilter{m_Library};
    Import<korip::ReleaseBinFilterHandle> ReleaseBinFilterHandle{m_Library};
};

class CNPJudge : public CFilter {
public:
    CNPJudge() : CFilter("CNPJudge") {}
    int Judge(const CImageHistogram& histogram) const; // 0 for a light page, else 1

private:
    Import<korip::NegaPosiJudge> NegaPosiJudge{m_Library};
};

class CAutoExposure : public CFilter {
public:
    CAutoExposure() : CFilter("CAutoExposure") {}
    void SetFaint(int adjustment) { m_Record.lFaint = adjustment; }
    void SetNegaPosi(bool negative) { m_Record.lNegaPosi = negative ? korip::Negative : korip::Positive; }
    int Compute(const CImageHistogram& histogram); // the brightness, 1 to 255

private:
    korip::ExposureRecord m_Record;
    Import<korip::Hist2Brightness> Hist2Brightness{m_Library};
};
