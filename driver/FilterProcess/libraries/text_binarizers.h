// The two libraries behind text enhancement. Both take grey lines of whole 4 bytes and leave set bits for black.
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/brindle.h"
#include "platform/makers/lvlib32.h"

// A job of the library lasts for one page.
class CLumi : public CFilter {
public:
    CLumi();
    ~CLumi() override { EndJob(); }
    int Start(CImageInfo& destination, CImageInfo& source) override;
    int Continue(CImageInfo& destination, CImageInfo& source) override { return Binarize(destination, source); }
    int Finish(CImageInfo& destination, CImageInfo& source) override;
    int Process(CImageInfo& destination, CImageInfo& source) override;

private:
    void BeginJob(); // PixError::Software when the library gives none
    int Binarize(CImageInfo& destination, const CImageInfo& source);
    void EndJob();

    int m_lJob = 0; // 0: none is open
    Import<lvlib32::StartLMVNJOB32> StartLMVNJOB32{m_Library};
    Import<lvlib32::SetLMVNParameter32> SetLMVNParameter32{m_Library};
    Import<lvlib32::LMVNBinarize32> LMVNBinarize32{m_Library};
    Import<lvlib32::EndLMVNJOB32> EndLMVNJOB32{m_Library};
    Import<lvlib32::LMVNVersion32> LMVNVersion32{m_Library}; // only tells that it is the right library
};

// The destination must come marked as black-is-zero, which is how the library writes it.
class CBrindleEx : public CFilter {
public:
    explicit CBrindleEx(int brightness) : CFilter("CBrindleEx", brindle::FileName), m_lBrightness(brightness) {}
    int Start(CImageInfo& destination, CImageInfo& source) override { return Process(destination, source); }
    int Continue(CImageInfo& destination, CImageInfo& source) override { return Process(destination, source); }
    int Finish(CImageInfo& destination, CImageInfo& source) override { return Process(destination, source); }
    int Process(CImageInfo& destination, CImageInfo& source) override;

private:
    const int m_lBrightness; // 50 darkest, -50 lightest
    Import<brindle::Brindle_Bina_Ex> Brindle_Bina_Ex{m_Library};
};
