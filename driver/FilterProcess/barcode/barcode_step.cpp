#include "driver/FilterProcess/barcode/barcode_step.h"
#include "driver/FilterProcess/barcode/barcode_log.h"
#include "driver/FilterProcess/barcode/barcode_search.h"
#include "driver/FilterProcess/detect/patch_code.h"
#include "driver/log/driver_log.h"
#include "driver/tag_ids.h"

namespace {
// For those who write a scanning program and have no scanner
std::vector<Barcode> SampleBarcodes() {
    return {{korbar::Code39, "code39 barcode", {100, 100, 800, 50}},
            {korbar::Ean13, "ean13 barcode", {500, 100, 50, 800}},
            {PATCH_III, "Patch III", {500, 50, 200, 100}}};
}

void TellHost(const Barcode& barcode, const BarcodeContext& context) {
    const auto tell = [&](int id, int value) { context.tellHost(std::make_unique<SDKMsgTagLongC>(id, value)); };
    tell(TagId::BarDataType, barcode.type);
    context.tellHost(std::make_unique<SDKMsgTagAsciiC>(TagId::BarDataText, barcode.text.value_or("")));
    tell(TagId::BarDataXPosition, barcode.place.x);
    tell(TagId::BarDataYPosition, barcode.place.y);
    tell(TagId::BarDataWidth, barcode.place.width);
    tell(TagId::BarDataLength, barcode.place.height);
    context.tellHost(std::make_unique<SDKMsgBardataReadyC>());
}
} // namespace

void FLTBarcode(const CImageInfo& page, const FilterParameter& parameter, CFilterParams* requests,
                const BarcodeContext& context) {
    WriteDriverLog("FLTBarcode start");
    if (!parameter.Is(FilterState::Barcode) || !parameter.lpDetectBarcodeInfo) return;
    std::vector<Barcode> barcodes =
        FindBarcodes(context.reader, page, parameter.lpDetectBarcodeInfo, requests, context.givesUp);
    if (barcodes.empty() && !context.hasScanner) barcodes = SampleBarcodes();
    for (const Barcode& barcode : barcodes) TellHost(barcode, context);
    AppendToBarcodeLog(context.logFile, barcodes);
    WriteDriverLog("FLTBarcode end");
}
