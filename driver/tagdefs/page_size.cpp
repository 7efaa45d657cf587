// What the choice of a page size brings about
#include "driver/tagdefs/page_size.h"
#include "driver/sdk_driver.h"
#include <algorithm>
#include <string_view>

static bool IsSideways(LongTag& orientation) { return Turn::OfSetting(orientation).IsSideways(); }

PageDimensions PageSizeC::GetPageDimensions() {
    const SDKChoiceAsciiEntryC size = GetChoice().FindAscii(GetAscii());
    const PageDimensions page{UnpackRational16(size.value), UnpackRational16(size.second)};
    return IsSideways(driver.ScanOrientation) ? page.Turned() : page;
}
PageDimensions PageSizeC::GetOrientedSize() {
    const bool turned = IsSideways(driver.DataOrientation);
    const std::lock_guard lock(m_Lock);
    return turned ? m_Scanned.Turned() : m_Scanned;
}

// The limits are those of the model until the first page size is set. From then on every page starts from them again.
PageSizeC::Limits& PageSizeC::GetInitialLimits() {
    if (!m_InitialLimits)
        m_InitialLimits = {driver.m_lMaxWidthPixels, driver.m_lMaxLengthPixels, driver.m_MaxWidth, driver.m_MaxLength};
    return *m_InitialLimits;
}
void PageSizeC::SetInitialLimits(const Rational& maxWidth, const Rational& maxLength) {
    GetInitialLimits().width = maxWidth;
    GetInitialLimits().length = maxLength;
}

static PageDimensions FindModelPage(const Driver& d, const std::string& name) { // zeros: none of the model's
    const auto found = std::ranges::find(d.m_pPaperSizes, name, &SDKChoiceAsciiEntryC::text);
    if (found == d.m_pPaperSizes.end()) return {};
    return {UnpackRational16(found->value), UnpackRational16(found->second)};
}
// The paper in the scanner, where it is not as large as the page. A side that the table leaves out has the page's
// proportions.
static std::optional<PageDimensions> FindOtherPaper(Driver& d, const std::string& name) {
    const auto table = d.GetPaperSizeTable();
    const auto found = std::ranges::find(table, std::string_view(name), &PaperSizeEntry::name);
    if (found == table.end()) return {};
    const auto parse = [](const char* text) { return ParseMeasurement(text, 1, 200); };
    const PageDimensions known{parse(found->width), parse(found->length)};
    if (known.width != 0 && known.length != 0) return known;
    const PageDimensions page = FindModelPage(d, name);
    if ((known.width == 0 && known.length == 0) || page.width == 0) return {};
    return known.width == 0 ? PageDimensions{known.length * page.width / page.length, known.length}
                            : PageDimensions{known.width, known.width * page.length / page.width};
}

void PageSizeC::SetPageDimensions(const PageDimensions& page, bool rotated) {
    const std::optional<PageDimensions> otherPaper = FindOtherPaper(driver, GetAscii());
    {
        const std::lock_guard lock(m_Lock);
        m_Scanned = otherPaper ? *otherPaper : rotated ? page.Turned() : page;
        m_bOtherPaper = otherPaper.has_value();
    }
    Limits limits = GetInitialLimits();
    if (rotated) limits = {limits.lengthPixels, limits.widthPixels, limits.length, limits.width};
    driver.m_lMaxWidthPixels = std::max((page.width * driver.XResolution).IntegerPart(), limits.widthPixels);
    driver.m_lMaxLengthPixels = std::max((page.length * driver.YResolution).IntegerPart(), limits.lengthPixels);
    driver.m_MaxWidth = PaperToPage(limits.width);
    driver.m_MaxLength = PaperToPage(limits.length);
}
void PageSizeC::ApplyRotation() {
    const bool rotated = driver.TagRotationPage != 0;
    const bool turned = driver.OptionUnit.IsOptionBit3() && IsSideways(driver.ScanOrientation);
    SetPageDimensions(GetPageDimensions(), rotated != turned);
}

Rational PageSizeC::GetPaperScale() {
    PageDimensions scanned;
    {
        const std::lock_guard lock(m_Lock);
        if (!m_bOtherPaper) return 1;
        scanned = m_Scanned;
    }
    const PageDimensions page = GetPageDimensions();
    return scanned.width / (IsSideways(driver.ScanOrientation) ? page.length : page.width);
}
Rational PageSizeC::PageToPaper(const Rational& inches) { return inches * GetPaperScale(); }
Rational PageSizeC::PaperToPage(const Rational& inches) { return inches / GetPaperScale(); }

void PageSizeC::WriteOwn(int index, const std::string& name) {
    Store(index, name);
    driver.ResetScanArea();
    ApplyPageSize();
    driver.SearchWholePage();
}
void PageSizeC::FollowStored() { // the area comes back by itself
    try {
        ApplyRotation();
    } catch (int) {
    }
}
void PageSizeC::ApplyPageSize() {
    try {
        PageDimensions page = GetPageDimensions();
        SetPageDimensions(page, driver.TagRotationPage != 0);
        if (IsSideways(driver.DataOrientation)) page = page.Turned();
        driver.ImageWidthInch.Write(0, page.width);
        driver.ImageLengthInch.Write(0, page.length);
    } catch (int) {
        // The page size stays set, whatever a setting behind it says.
    }
}

bool PageSizeC::SelectRotation(bool rotated) {
    const int current = GetCurrentIndex();
    if (IsRotated(current) == rotated) return false;
    std::string target = At(current).partner;
    if (target.empty()) {
        const auto sizes = GetSizes();
        const auto found = std::ranges::find(*sizes, rotated, &StoredPageSize::rotated);
        if (found == sizes->end()) return false;
        target = found->name;
    }
    SetAscii(target);
    return true;
}
