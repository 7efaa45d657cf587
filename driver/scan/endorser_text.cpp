// The text that the imprinter put on the sheet, on its way to the host and into the image
#include "driver/FilterProcess/addon_info.h"
#include "driver/log/driver_log.h"
#include "driver/scan/queue_traffic.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include <algorithm>

static void DescribePage(Driver& d, ADDONINFO& info) {
    info.lPaperOffsetX = d.EndorserXOffset;
    info.lPaperOffsetY = d.EndorserYOffset;
    info.lEndorserAddonType = d.EndorserAddonType;
    info.lDocumentOrientation = d.m_nSideRotation.of(d.m_bKor_Front).AsSetting();
    info.lEndorserOrientation = d.EndorserOrientation;
    info.lEndorserCharacterOrder = d.EndorserCharacterOrder;
    info.bEndorserSmallFont = d.EndorserSmallFont != 0;
    const ImageTerritoryInfo territory = d.ImageTerritoryPLUS_Margin(d.GetPaperSizePixels(), d.GetDeskewMargin());
    info.lScannerOffsetX = territory.TrueImageXPositionPLUS;
    info.lScannerOffsetY = territory.TrueImageYPositionPLUS;
}

bool SDK_DRIVERC::IsTextPutIntoImage() {
    const int side = m_bKor_Front ? 0 : 1;
    bool onThisSide = false;
    for (int index = 0; index < EndorserSide.GetLength(); ++index) onThisSide |= EndorserSide.GetLong(index) == side;
    return onThisSide && EndorserAddonEnable != 0;
}

void SDK_DRIVERC::GetEndorserString(FilterParameter* page) {
    if (EndorserEnable == 0 || (!page && std::exchange(m_bEndorserStringBuilt, true))) return;
    try {
        std::string text = m_Device.IsNoDevice() ? "Endorser string" : ReadImprinterData();
        if (IsTextPutIntoImage()) {
            auto info = std::make_unique<ADDONINFO>();
            constexpr size_t LongestText = 99;
            text.copy(info->stAddString, LongestText);
            DescribePage(*this, *info);
            if (page)
                page->lpAddonInfo = std::move(info);
            else
                PutBuffer(m_qScan, std::make_unique<SDKMsgTagRecordC<ADDONINFO>>(TagId::AddonInfo, std::move(info)));
        }
        constexpr char ScannerBackslash = 0x7F;
        std::ranges::replace(text, ScannerBackslash, '\\');
        if (page) // it may still turn out blank
            GetPageImageBuffer().EndorserText = text;
        else
            PutCarried(*this, std::make_unique<SDKMsgTagAsciiC>(TagId::LastPageEndorser, text));
    } catch (int code) {
        WriteDriverLogF("GetEndorserString error %d", code); // the page goes on without its text,
        if (page) CheckSheetLost();                          // unless a jam has taken it out of its buffer
    }
}
