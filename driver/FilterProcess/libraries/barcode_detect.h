// The barcodes of an image. One thread at a time may use an object.
#pragma once
#include "driver/FilterProcess/libraries/filter_library.h"
#include "platform/makers/korbar.h"

class CBarcodeDetect : public CFilterRequest {
public:
    // What to look for stays the caller's; null for an object that is not asked to detect.
    explicit CBarcodeDetect(korbar::Request* request = nullptr) : m_pRequest(request) {}
    ~CBarcodeDetect() override { ReleaseInfo(); }

    bool IsRequired() const override { return true; }
    ImageRequest GetParam() const override { return BiLevelRequest(300); }
    int GetTagId() const override;

    bool IsEnabled() const { return KorBarEnabled() == 0; }
    int SetDebugProc(korbar::DebugProc write) const { return KorBarSetDebugProcA(write); }

    int Detect(const IMAGEINFO& image);           // how many, or korbar::NoMemory; 1 bit a pixel, and white is 0
    const korbar::Item* GetItem(int index) const; // null behind the last; valid until ReleaseInfo
    void ReleaseInfo();

private:
    const CFilterLibrary m_Library{korbar::FileName};
    Import<korbar::KorBarDetectBarcodeA> KorBarDetectBarcodeA{m_Library};
    Import<korbar::KorBarReleaseInfoA> KorBarReleaseInfoA{m_Library};
    Import<korbar::KorBarSetDebugProcA> KorBarSetDebugProcA{m_Library};
    Import<korbar::KorBarEnabled> KorBarEnabled{m_Library};
    korbar::Request* const m_pRequest;
    korbar::Result m_Result;
};

bool IsBarcodeReaderAvailable(); // the user is told of a library that is missing
