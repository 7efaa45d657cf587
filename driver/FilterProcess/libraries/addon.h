// KorAddon: prints the endorser's text into an image, whole or band by band
#pragma once
#include "driver/FilterProcess/addon_info.h"
#include "driver/FilterProcess/libraries/library_object.h"
#include "platform/makers/kor_addon.h"

// The library takes a set bit for black. The print operations hand on its answer.
class CAddon : public CFilter {
public:
    CAddon() : CFilter(nullptr, koraddon::FileName) {}
    void SetParameters(const ADDONINFO& info) { m_Info = info; }
    void SetAddonType2() { m_pAddon->SetBlackOnImage(); } // until a print begins: that takes the record's type

    int PrintPage(CImageInfo& page);

    // Band by band. No scan needs it: a page with such a text is worked on as a whole.
    int BeginPrint(CImageInfo& firstBand); // prints nothing
    int PrintBlock(CImageInfo& band);
    void EndPrint() { m_pAddon->End(); }

private:
    void Prepare(const CImageInfo& image);
    POINT GetPosition(const CImageInfo& image) const;
    POINT TakeLines(const CImageInfo& image);

    ADDONINFO m_Info;
    POINT m_OnPaper{}; // pixels from the corner of the scanned area, as the sheet is fed
    int m_lPrintedLines = 0;
    LibraryObject<IKorAddon> m_pAddon{m_Library, koraddon::CreateAddonInstance};
};
