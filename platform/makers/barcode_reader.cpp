// The versions of zxing-cpp differ in names, and in what they make of a code: Debian 12 has 1.4, Debian 13 has 2.3.
#include "platform/makers/barcode_reader.h"
#include <algorithm>
#if __has_include(<ZXing/Version.h>)
#include <ZXing/Version.h>
#else
#include <ZXing/ZXVersion.h>
#endif

namespace korbar {

namespace {
using ZXing::BarcodeFormat;
using Formats = std::vector<BarcodeFormat>;

// Texts come as the bars have them, without what later versions make of them.
#if ZXING_VERSION_MAJOR == 1
ZXing::DecodeHints PlainText() { return ZXing::DecodeHints().setReturnCodabarStartEnd(true); }
#elif ZXING_VERSION_MAJOR == 2
ZXing::ReaderOptions PlainText() {
    return ZXing::ReaderOptions().setTextMode(ZXing::TextMode::Plain).setTryCode39ExtendedMode(false);
}
#else
ZXing::ReaderOptions PlainText() { return ZXing::ReaderOptions().setTextMode(ZXing::TextMode::Plain); }
#endif

#if ZXING_VERSION_MAJOR < 3
ZXing::BarcodeFormats SetOf(const Formats& formats) {
    ZXing::BarcodeFormats set;
    for (const BarcodeFormat format : formats) set |= format;
    return set;
}

Reading Describe(const ZXing::Result& read, const Formats&) { return {read.format(), read.text(), read.position()}; }
#else
ZXing::BarcodeFormats SetOf(Formats formats) {
    std::ranges::replace(formats, BarcodeFormat::Code39, BarcodeFormat::Code39Std); // else the text is decoded again
    return formats;
}

// Each UPC comes as the EAN-13 that it stands for, an add-on joined to its code, and PDF417 under several names.
Reading Describe(const ZXing::Barcode& read, const Formats& formats) {
    Reading code{read.format(), read.text(), read.position()};
    const std::string addOn = read.extra(ZXing::BarcodeExtra::EanAddOn);
    code.text.resize(code.text.size() - addOn.size());
    const bool isUpc = code.format == BarcodeFormat::EAN13 && code.text.starts_with('0');
    if (isUpc && std::ranges::count(formats, BarcodeFormat::UPCA) != 0) code.format = BarcodeFormat::UPCA;
    if (code.format == BarcodeFormat::UPCA) code.text.erase(0, 1);
    if (code.format == BarcodeFormat::UPCE) code.text = read.extra(ZXing::BarcodeExtra::UPCE);
    if (code.format <= BarcodeFormat::PDF417) code.format = BarcodeFormat::PDF417;
    if (!addOn.empty()) code.text += ' ' + addOn;
    return code;
}
#endif
} // namespace

std::optional<Reading> ReadBarcode(const ZXing::ImageView& image, const Formats& formats) {
    if (formats.empty()) return {}; // which would mean all
    const auto options = PlainText()
                             .setFormats(SetOf(formats))
                             .setBinarizer(ZXing::Binarizer::FixedThreshold)
                             .setTryRotate(false)
                             .setTryDownscale(false)
                             .setEanAddOnSymbol(ZXing::EanAddOnSymbol::Read);
    const auto read = ZXing::ReadBarcode(image, options);
    if (!read.isValid()) return {};
    return Describe(read, formats);
}

} // namespace korbar
