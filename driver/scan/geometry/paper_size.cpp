// The paper in the scanner, paper sizes by name, and the limits of those that the user makes
#include "driver/sdk_driver.h"
#include <algorithm>
#include <string_view>

PaperSizeInfo SDK_DRIVERC::GetPaperSize(bool) {
    if (TagAutoSize == 1) { // the largest area, as the sheet is not measured
        const InquiryInfo scanner = Inquiry();
        const Rational width(SensorDots, scanner.GetBasicX());
        const Rational length(scanner.WindowLength, scanner.GetBasicY());
        if (IsPageRotationOn()) return {length, width, width, length};
        return {width, length, width, length};
    }
    const PageDimensions page = PageSize.GetPageDimensions(), fed = PageSize.GetOrientedSize();
    return {page.width, page.length, fed.width, fed.length};
}

PaperPixels SDK_DRIVERC::GetPaperSizePixels(int resolution, bool asFed) {
    const PaperSizeInfo size = GetPaperSize(asFed);
    const int x = resolution ? resolution : XResolution.Dpi(), y = resolution ? resolution : YResolution.Dpi();
    return {ToPixels(size.OutWidth, x), ToPixels(size.OutLength, y), ToPixels(size.FeedWidth, x),
            ToPixels(size.FeedLength, y)};
}

const char* SDK_DRIVERC::MapPageSizeAlias(const std::string& name) {
    for (const PageSizeAlias& alias : GetPageSizeAliasTable()) {
        if (name == alias.name) return alias.otherName;
        if (name == alias.otherName) return alias.name;
    }
    return nullptr;
}

static bool FindModelPaperSize(const Driver& d, const std::string& name, Rational& width, Rational& length) {
    const auto found = std::ranges::find(d.m_pPaperSizes, name, &SDKChoiceAsciiEntryC::text);
    if (found == d.m_pPaperSizes.end()) return false;
    width = UnpackRational16(found->value);
    length = UnpackRational16(found->second);
    return true;
}

// A side that the table leaves out has the page's proportions.
bool SDK_DRIVERC::GetPaperSizeByName(const std::string& name, Rational& width, Rational& length) {
    const auto table = GetPaperSizeTable();
    const auto found = std::ranges::find(table, std::string_view(name), &PaperSizeEntry::name);
    if (found == table.end()) return false;
    const auto parse = [](const char* text) { return ParseMeasurement(text, 1, 200); };
    const Rational knownWidth = parse(found->width), knownLength = parse(found->length);
    PageDimensions page;
    if (knownWidth == 0 && knownLength == 0) return false;
    if ((knownWidth == 0 || knownLength == 0) && !FindModelPaperSize(*this, name, page.width, page.length))
        return false;
    width = knownWidth == 0 ? knownLength * page.width / page.length : knownWidth;
    length = knownLength == 0 ? knownWidth * page.length / page.width : knownLength;
    return true;
}

void SDK_DRIVERC::SetPageSizeLimits(RationalLimits& width, RationalLimits& length) {
    width = {m_MinWidth, m_MaxWidth};
    length = {m_MinLength, m_MaxLength};
}
