#include "driver/scan/rescan/multi_scan.h"
#include "driver/FilterProcess/debug_images.h"
#include "driver/scan/rescan/image_reception.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"

// Size and direction are known before the page leaves the scan thread.
static bool IsWanted(const CFilterParams& requests, int index) {
    return !requests.HasPage(index) && !requests.EntryHasTag(index, TagId::TagAutoSize) &&
           !requests.EntryHasTag(index, TagId::RecognizeDirection);
}

void MultiScan(Driver& driver, std::unique_ptr<CFilterParams> requests) {
    bool isAnyServed = false;
    for (int index = 0; requests && index < requests->GetCount(); ++index) {
        if (!IsWanted(*requests, index)) continue;
        CPageImageBuffer copy;
        ReScanCopy(driver, requests->GetParam(index), false, copy);
        SaveDebugImage(*copy.pPage, "multiscan");
        requests->SetPage(index, std::move(copy.pPage));
        isAnyServed = true;
    }
    if (!isAnyServed) return;
    driver.PutBuffer(driver.m_qScan,
                     std::make_unique<SDKMsgTagRecordC<CFilterParams>>(TagId::ImageData, std::move(requests)));
}
