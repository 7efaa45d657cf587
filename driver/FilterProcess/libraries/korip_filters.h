// The filters of korip, and its two judgements of a histogram
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "KorClassLib/image_histogram.h"
#include "platform/makers/korip_filters.h"

// A filter with an export for each phase, and a record that goes with every call
template <class Record, const auto& First, const auto& Middle, const auto& Last, const auto& Whole>
class CBandFilter : public CFilter {
public:
    using CFilter::CFilter;
    int Start(CImageInfo& to, CImageInfo& from) override { return Call(m_First, to, from, m_Record); }
    int Continue(CImageInfo& to, CImageInfo& from) override { return Call(m_Middle, to, from, m_Record); }
    int Finish(CImageInfo& to, CImageInfo& from) override { return Call(m_Last, to, from, m_Record); }
    int Process(CImageInfo& to, CImageInfo& from) override { return Call(m_Whole, to, from, m_Record); }

protected:
    Record m_Record;

private:
    Import<First> m_First{m_Library};
    Import<Middle> m_Middle{m_Library};
    Import<Last> m_Last{m_Library};
    Import<Whole> m_Whole{m_Library};
};

// Grey to 1 bit; a set bit is black. No scan needs it: the scanner, or a text binarizer, does that.
class CBinalise : public CBandFilter<korip::BinalizeRecord, korip::BinalizeRectEx, korip::BinalizeRectEx,
                                     korip::BinalizeRectEx, korip::BinalizeRectEx> {
public:
    static constexpr int KeepMode = -1;

    CBinalise(korip::BinalizeMode mode, int brightness);
    ~CBinalise() override { ReleaseBinalizeHandle(&m_Record); }
    int SetMode(int mode);             // the library starts anew; answers the mode that holds now
    int SetBrightness(int brightness); // 0 to 255: the higher, the more becomes black; answers the slice level

private:
    Import<korip::CreateBinalizeHandle> CreateBinalizeHandle{m_Library};
    Import<korip::ReleaseBinalizeHandle> ReleaseBinalizeHandle{m_Library};
    Import<korip::BrightnessToSlicelevel> BrightnessToSlicelevel{m_Library};
};

// Start holds a line back and lowers the destination's height; Finish needs room for it.
class CMedian : public CBandFilter<korip::MedianRecord, korip::MedianFuncStart, korip::MedianFuncCont,
                                   korip::MedianFuncFinish, korip::MedianFunc> {
public:
    CMedian() : CBandFilter("CMedian") {}
    ~CMedian() override { ReleaseMedianFuncHandle(&m_Record); }
    int Start(CImageInfo& destination, CImageInfo& source) override;

private:
    Import<korip::CreateMedianFuncHandle> CreateMedianFuncHandle{m_Library}; // the filter does it at first use
    Import<korip::ReleaseMedianFuncHandle> ReleaseMedianFuncHandle{m_Library};
};

// A line late, like the median
class CBinFilter : public CBandFilter<korip::BinFilterRecord, korip::BinFilterStart, korip::BinFilterCont,
                                      korip::BinFilterEnd, korip::BinFilter> {
public:
    explicit CBinFilter(int mode) : CBandFilter("CBinFilter") { m_Record.lMode = mode; } // of korip::BinFilterMode
    ~CBinFilter() override { ReleaseBinFilterHandle(&m_Record); }

private:
    Import<korip::ReleaseBinFilterHandle> ReleaseBinFilterHandle{m_Library};
};

class CNPJudge : public CFilter { // no scan needs it: no model asks for a judgement of each page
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
