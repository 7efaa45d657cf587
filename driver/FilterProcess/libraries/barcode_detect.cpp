#include "driver/FilterProcess/libraries/barcode_detect.h"
#include "driver/tag_ids.h"

int CBarcodeDetect::GetTagId() const { return TagId::BarcodeEnable; }

int CBarcodeDetect::Detect(const IMAGEINFO& image) {
    m_pRequest->lpImage = &image;
    KorBarDetectBarcodeA(m_pRequest, &m_Result);
    return m_Result.count;
}

const korbar::Item* CBarcodeDetect::GetItem(int index) const {
    return index >= 0 && index < m_Result.count ? &m_Result.items[index] : nullptr;
}

void CBarcodeDetect::ReleaseInfo() {
    KorBarReleaseInfoA(&m_Result);
    m_Result = {};
}

bool IsBarcodeReaderAvailable() {
    try {
        return CBarcodeDetect().IsEnabled();
    } catch (int) {
        return false;
    }
}
