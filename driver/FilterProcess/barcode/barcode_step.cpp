#include "driver/FilterProcess/barcode/barcode_step.h"
#include "driver/FilterProcess/barcode/barcode_log.h"
#include "driver/FilterProcess/barcode/barcode_search.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"

namespace {
// For those who write a scanning program and have no scanner
std::vector<Barcode> SampleBarcodes() {
    return {{korbar::Code39, "code39 barcode", {100, 100, 800, 50}},
            {korbar::Ean13, "ean13 barcode", {500, 100, 50, 800}},
            {PATCH_III, "Patch III", {500, 50, 200, 100}}};
}

void TellHost(Driver& d, const Barcode& barcode) {
    const auto tell = [&](const LongTag& tag, int value) {
        d.PutThreadMessage(std::make_unique<SDKMsgTagLongC>(tag.GetTagId(), value));
    };
    tell(d.BarDataType, barcode.type);
    d.PutThreadMessage(std::make_unique<SDKMsgTagAsciiC>(d.BarDataText.GetTagId(), barcode.text.value_or("")));
    tell(d.BarDataXPosition, barcode.place.x);
    tell(d.BarDataYPosition, barcode.place.y);
    tell(d.BarDataWidth, barcode.place.width);
    tell(d.BarDataLength, barcode.place.height);
    d.PutThreadMessage(std::make_unique<SDKMsgBardataReadyC>());
}
} // namespace

void FLTBarcode(Driver& driver, const CImageInfo& page, const FilterParameter& parameter, CFilterParams* requests) {
    WriteDriverLog("FLTBarcode start");
    if (!parameter.Is(FilterState::Barcode) || !parameter.lpDetectBarcodeInfo) return;
    std::vector<Barcode> barcodes = FindBarcodes(*driver.m_pBarcodeThread, page, parameter.lpDetectBarcodeInfo,
                                                 requests, [&] { return driver.m_bScanCancel || driver.m_bEnding; });
    if (barcodes.empty() && driver.m_Device.IsNoDevice()) barcodes = SampleBarcodes();
    for (const Barcode& barcode : barcodes) TellHost(driver, barcode);
    AppendToBarcodeLog(driver.BarLogFile.GetAscii(), barcodes);
    WriteDriverLog("FLTBarcode end");
}
