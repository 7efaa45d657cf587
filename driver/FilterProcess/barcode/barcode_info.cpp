#include "driver/FilterProcess/barcode/barcode_info.h"
#include "driver/log/delete_trace.h"
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "KorClassLib/millimetres.h"
#include <algorithm>

DETECT_BARCODE_INFO::~DETECT_BARCODE_INFO() {
    TraceDelete("TagBarcode", "[] lpInfo->lpBarTypeInfo", lpBarTypeInfo);
    delete[] lpBarTypeInfo;
    TraceDelete("TagBarcode", "lpInfo", this);
}

static bool IsLibraryBarType(int code) {
    static constexpr int Codes[] = {1,  2,  3,  4,  5,  6,  7,  12, 13, 14, 15, 16,
                                    17, 18, 21, 22, 23, 27, 28, 29, 30, 31, 32};
    return std::ranges::binary_search(Codes, code);
}
// The symbologies as the library is asked for them, in the order of the list
static std::vector<int> LibraryBarTypes(BarTypeC& types) {
    std::vector<int> codes;
    const int length = types.IsEnabled() ? types.GetLength() : 0;
    for (int i = 0; i < length; ++i)
        if (const int code = types.GetLong(i); IsLibraryBarType(code)) codes.push_back(code);
    return codes;
}

static unsigned GetOptions(Driver& d, int code) {
    using enum korbar::Option;
    const auto when = [](LongTag& tag, korbar::Option option) { return tag != 0 ? option : 0u; };
    const auto addons = [&](LongTag& tag) {
        return when(tag, Addon2) | when(tag, Addon5) | when(d.BarcodeAddon2, Addon2) | when(d.BarcodeAddon5, Addon5) |
               (tag == 2 ? AutoAddon : 0u);
    };
    switch (code) {
    case BarTypeC::Ean8:
    case BarTypeC::Ean13: return addons(d.BarAddonEan);
    case BarTypeC::Code39:
        return when(d.BarChecksumCode39, CheckDigit) | when(d.BarOutputChecksumCode39, PutOutCheckDigit) |
               when(d.BarOutputStSpCode39, StartAndStop) | when(d.Barcode39Ascii, FullAscii);
    case BarTypeC::Interleaved25:
        return when(d.BarChecksumCode25, CheckDigit) | when(d.BarOutputChecksumCode25, PutOutCheckDigit);
    case BarTypeC::Codabar:
        return when(d.BarChecksumCodabar, CheckDigit) | when(d.BarOutputChecksumCodabar, PutOutCheckDigit) |
               when(d.BarcodeCodabarStSp, StartAndStop);
    case BarTypeC::UpcE:
        return addons(d.BarAddonUpc) | when(d.BarOutputChecksumUpcE, PutOutCheckDigit) |
               when(d.BarOutputHeaderUpcE, Header);
    case BarTypeC::UpcA:
        return addons(d.BarAddonUpc) | when(d.BarOutputChecksumUpcA, PutOutCheckDigit) |
               when(d.BarOutputHeaderUpcA, Header);
    default: return 0;
    }
}
static BAR_TYPE_INFO Describe(Driver& d, int code) {
    if (code == BarTypeC::CodabarWithStartStop) code = BarTypeC::Codabar;
    if (code == BarTypeC::Code39Ascii) code = BarTypeC::Code39;
    BAR_TYPE_INFO info{static_cast<unsigned>(code), GetOptions(d, code)};
    if (code == BarTypeC::Codabar)
        info.dwCodabarMethod = d.BarCodabarMethod == 0 ? korbar::Modulus16 : korbar::Remainder7;
    return info;
}

std::unique_ptr<DETECT_BARCODE_INFO> BuildBarcodeInfo(Driver& d) {
    if ((d.m_bKor_Front ? d.BarAutoReadFront : d.BarAutoReadBack) == 0) return nullptr;
    if (!d.BarType.IsEnabled() || d.BarType.GetLength() == 0 || d.BarType == BarTypeC::NoType) return nullptr;
    auto info = std::make_unique<DETECT_BARCODE_INFO>();
    const std::vector<int> codes = LibraryBarTypes(d.BarType);
    info->lpBarTypeInfo = new BAR_TYPE_INFO[codes.size()];
    info->dwBarTypeCount = codes.size();
    std::ranges::transform(codes, info->lpBarTypeInfo, [&](int code) { return Describe(d, code); });
    info->dwMaxCount = d.BarSearchCount;
    info->dwOrientation = d.BarSearchOrientationEx.Read(0);
    if (d.BarSearchArea == 1) {
        const auto pixels = [](LongTag& millimetres, RationalTag& resolution) {
            return PixelsFromMillimetres(millimetres, resolution.GetRational(0).IntegerPart());
        };
        // The page's edge, however its text will turn it
        const auto end = [&](LongTag& millimetres, RationalTag& resolution) {
            constexpr int BeyondAnyPage = 0x10000;
            const bool isEdge = millimetres.GetChoice().defaultValue == int(millimetres);
            return isEdge ? BeyondAnyPage : pixels(millimetres, resolution);
        };
        info->dwFlags |= korbar::OnlyInArea;
        info->rcSearchArea = {pixels(d.BarSearchX, d.XResolution), pixels(d.BarSearchY, d.YResolution),
                              end(d.BarSearchXEnd, d.XResolution), end(d.BarSearchYEnd, d.YResolution)};
    }
    return info;
}
