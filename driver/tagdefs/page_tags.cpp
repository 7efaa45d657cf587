// Page size, borders, margins and rotation
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "KorClassLib/millimetres.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/text_helpers.h"
#include <algorithm>

// A page whose size the scanner finds may be as large as it takes.
static PageDimensions ScannedPage(Driver& driver) {
    if (driver.TagAutoSize != 0) return {driver.m_MaxWidth, driver.m_MaxLength};
    return driver.PageSize.GetPageDimensions();
}
template <auto inches, auto resolution> static int PixelsOf(LongTag& tag, int index) {
    return ((tag.driver.*inches).GetRational(index) * (tag.driver.*resolution).GetRational(index)).IntegerPart();
}

static bool CanDetectSize(Driver& driver) { return !driver.m_HostAppInfo.bNoSizeDetection; }
static void SetAutoSize(LongTag& tag, int index, const int& on) {
    const bool changes = on != tag.GetLong(index);
    tag.Store(index, on);
    if (!changes) return;
    tag.driver.PageSize = tag.driver.PageSize.GetAscii(); // the scan area follows
}

// The method of size detection, or 0 while it is off
static int ReadAutoSizeMethod(LongTag& tag, int) {
    return tag.driver.TagAutoSize == 1 ? tag.driver.TagAutoSizeMedthod : 0;
}
static void SetAutoSizeMethod(LongTag& tag, int, const int& method) {
    tag.driver.TagAutoSize = method != 0;
    if (method != 0) tag.driver.TagAutoSizeMedthod = method;
}
static int ReadBorderMode(LongTag& tag, int index) {
    return tag.driver.TagAutoSize.GetLong(index) ? tag.driver.BorderModeMethod.GetLong(index) : 0;
}
static void SetBorderMode(LongTag& tag, int index, const int& mode) {
    tag.driver.TagAutoSize.SetLong(index, mode != 0);
    if (mode != 0) tag.driver.BorderModeMethod.SetLong(index, mode);
}

// The page sizes, and size detection as if it were one of them
static Choice PageSizesAndDetection(Driver& driver) {
    const ChoiceTexts offered = driver.PageSize.GetChoice().texts;
    std::vector<SDKChoiceAsciiEntryC> sizes(offered.begin(), offered.end());
    if (CanDetectSize(driver)) sizes.push_back({PageSizeC::Automatic});
    const std::string first = sizes.front().text;
    return Texts(std::move(sizes), first);
}
static std::string ReadPageSizeEx(TextTag& tag, int) {
    return tag.driver.TagAutoSize == 1 ? PageSizeC::Automatic : tag.driver.PageSize.GetAscii();
}
static TagGroup OnlyPageSize(Driver& driver) { return {&driver.PageSize}; }
static void SetPageSizeEx(TextTag& tag, int, const std::string& text) {
    const Choice choice = tag.GetChoice();
    std::string size = choice.GetAscii(0); // an unknown text stands for the first size
    for (int entry = choice.GetCount() - 1; entry >= 0; --entry)
        if (text == choice.GetAscii(entry) || text == tag.GetChoiceAscii(entry)) size = choice.GetAscii(entry);
    const bool detected = size == PageSizeC::Automatic;
    tag.driver.TagAutoSize = detected;
    if (!detected) tag.driver.PageSize = size;
}

static bool HasMargin(Driver& driver) {
    return driver.m_HostAppInfo.lHostKind != 2 && driver.m_MarginRange.supported && driver.Deskew == 0;
}
// The margin in millimetres, or 0 while it is off
static int ReadMargin(LongTag& tag, int) { return tag.driver.Margin != 0 ? tag.driver.Marginmm : 0; }
static void SetMargin(LongTag& tag, int, const int& millimetres) {
    tag.driver.Margin = millimetres != 0;
    if (millimetres != 0) tag.driver.Marginmm = millimetres;
}
static int MarginPixels(Driver& driver, RationalTag& resolution) {
    return PixelsFromMillimetres(driver.Marginmm, resolution.GetRational(0).IntegerPart());
}
static std::string MillimetresAsText(Driver& driver, int millimetres) {
    const double inches = millimetres * 10 / 254.0;
    const int resolution = driver.XResolution.Dpi();
    std::string text;
    switch (driver.Units) {
    case 0: return std::to_string(static_cast<int>(resolution * inches)) + " ";
    case 1: text = TranslateFormat(&driver, "%4.2f\"", inches); break;
    case 2: text = TranslateFormat(&driver, "%3.1fcm", millimetres / 10.0); break;
    case 3: text = TranslateFormat(&driver, "%5.3fpt", inches * 72); break;
    default: text = TranslateFormat(&driver, "%dmm", millimetres);
    }
    ToLocaleDecimal(text);
    return text;
}

void CustomPageLengthC::WriteOwn(int index, const Rational& inches) {
    Store(index, std::max(std::min(inches, m_Limits.maximum), m_Limits.minimum));
}
template <auto resolution> static std::string ShowLength(RationalTag& tag, int index) {
    return LengthAsText(tag.driver, tag.GetRational(index), tag.driver.*resolution);
}
template <auto resolution> static void EnterLength(RationalTag& tag, const std::string& text) {
    tag = LengthFromText(tag.driver, text, tag.driver.*resolution);
}

static bool HasRoomForPageSize(Driver& driver) {
    return driver.PageSize.GetChoice().GetCount() < driver.PageSize.GetMaxCustomCount();
}
static bool IsPageSizeDeletable(Driver& driver) {
    PageSizeC& size = driver.PageSize;
    return driver.TagAutoSize != 1 && size.IsCustom(size.FindPageSize(size.GetAscii()));
}

static bool HasTurnedPages(Driver& driver) { return driver.OptionUnit.IsOptionBit3(); }
static int IsPageTurned(LongTag& tag, int) {
    PageSizeC& size = tag.driver.PageSize;
    return (tag.driver.m_bRotatedPageSizes || HasTurnedPages(tag.driver)) && size.IsRotated(size.GetCurrentIndex());
}
static constexpr const char *LEGAL = "Legal - 8.5 x 14 in", *LEGAL_ROTATED = "Legal (Rotated) - 14 x 8.5 in";
static int IsPageLegal(LongTag& tag, int) {
    const std::string size = tag.driver.PageSize.GetAscii();
    const auto is = [&](const char* name) { return size == name || size == Translate(&tag.driver, name); };
    return is(LEGAL) || is(LEGAL_ROTATED);
}
static void SetPageLegal(LongTag& tag, int, const int& legal) {
    if (legal == IsPageLegal(tag, 0)) return;
    if (legal)
        tag.driver.PageSize = LEGAL;
    else
        tag.driver.PageSize.SetDefault();
}

// While the scanner tells how the text lies, it gets the pages unturned. Afterwards they lie as before, unless somebody
// has turned them meanwhile.
static void SetRecognition(LongTag& tag, int index, const int& on) {
    Driver& driver = tag.driver;
    const int before = tag.GetLong(index);
    if (before == 0 && on == 1) {
        driver.KorScanOrientation.Store(0, driver.GetScanOrientation());
        driver.SetScanOrientation(driver.m_lKorScanOrientationDefault);
    }
    tag.Store(index, on);
    const bool isAsScanned = driver.GetScanOrientation() == driver.m_lKorScanOrientationDefault;
    if (before == 1 && on == 0 && isAsScanned) driver.SetScanOrientation(driver.KorScanOrientation.Stored(0));
}

// clang-format off
PageTags::PageTags(Driver& driver) :
    PageWidthInch(driver, {
        .name    = "PageWidthInch",
        .read    = [](RationalTag& tag, int) { return ScannedPage(tag.driver).width; } }),

    PageLengthInch(driver, {
        .name    = "PageLengthInch",
        .read    = [](RationalTag& tag, int) { return ScannedPage(tag.driver).length; } }),

    PageWidth(driver, {
        .name    = "PageWidth",
        .read    = PixelsOf<&Driver::PageWidthInch, &Driver::XResolution> }),

    PageLength(driver, {
        .name    = "PageLength",
        .read    = PixelsOf<&Driver::PageLengthInch, &Driver::YResolution> }),

    TagAutoSize(driver, {
        .name    = "TagAutoSize", .id = TagId::TagAutoSize, .saved = true,
        .enabled = CanDetectSize, .panel = Panel::OffUnlessIdle,
        .choice  = OnOff(),
        .write   = SetAutoSize,
        .notify  = true, .panelItems = {TagId::PageSize},
        .twain   = 0x8000 }),

    TagAutoSizeMedthod(driver, {
        .name    = "TagAutoSizeMedthod", .id = 1839, .saved = true,
        .enabled = [](Driver& d) { return d.m_bAutoSizeMethodExSupported && d.TagAutoSize == 1; },
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return List({1, 2}, d.m_lAutoSizeMethodDefault); },
        .disabled = &Driver::m_lAutoSizeMethodValue,
        .notify  = true,
        .twain   = 0x803C }),

    TagAutoSizeMedthodEx(driver, {
        .name    = "TagAutoSizeMedthodEx",
        .enabled = EnabledAs<&Driver::TagAutoSize>,
        .choice  = [](Driver& d) { return d.m_bAutoSizeMethodExSupported ? List({0, 1, 2}) : Single(0); },
        .texts   = {{0, "None"}, {1, "Image Width"}, {2, "Guide Plate"}},
        .read    = ReadAutoSizeMethod, .write = SetAutoSizeMethod }),

    TagAutoSizeOption(driver, {
        .name    = "TagAutoSizeOption", .id = 1842, .saved = true,
        .enabled = [](Driver& d) { return d.m_bAutoSizeOptionSupported && d.TagAutoSize == 1; },
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return OnOff(d.m_lAutoSizeOptionDefault); },
        .disabled = &Driver::m_lAutoSizeOptionValue,
        .notify  = true,
        .twain   = 0x804C }),

    PageSizeEx(driver, {
        .name    = "PageSizeEx", .id = 2121,
        .panel   = Panel::OffUnlessIdle,
        .choice  = PageSizesAndDetection,
        .read    = ReadPageSizeEx, .write = SetPageSizeEx,
        .setDefault = [](TextTag&) {},
        .holders = [](Driver& d) { return TagGroup{&d.TagAutoSize, &d.PageSize}; },
        .twain   = 0x8055 }),

    Margin(driver, {
        .name    = "Margin", .id = 5316, .saved = true,
        .enabled = HasMargin, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return OnOff(d.m_nMarginDefault); },
        .notify  = true,
        .twain   = 0x8006 }),

    Marginmm(driver, {
        .name    = "Marginmm", .id = 5317, .saved = true,
        .enabled = Reads<&Driver::Margin, 1>, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return Range(d.m_MarginRange); },
        .disabled = [](Driver& d) { return d.m_MarginRange.disabledValue; },
        .text    = MillimetresAsText,
        .notify  = true,
        .twain   = 0x8007 }),

    MarginLengthEx(driver, {
        .name    = "MarginLengthEx",
        .enabled = EnabledAs<&Driver::Margin>,
        .choice  = [](Driver& d) { return Range(d.m_MarginRange); },
        .text    = MillimetresAsText,
        .read    = ReadMargin, .write = SetMargin,
        .setDefault = [](LongTag&) {} }),                       // 0 would switch the margin off, which is on by default

    ImageWidthPlusMargin(driver, {
        .name    = "ImageWidthPlusMargin",
        .read    = [](LongTag& tag, int) {
            return tag.driver.ImageWidth + MarginPixels(tag.driver, tag.driver.XResolution);
        } }),

    ImageLengthPlusMargin(driver, {
        .name    = "ImageLengthPlusMargin",
        .read    = [](LongTag& tag, int) {
            return tag.driver.ImageLength + MarginPixels(tag.driver, tag.driver.YResolution);
        } }),

    CustomPageSize(driver, {
        .name    = "CustomPageSize",
        .choice  = AnyText("") }),

    CustomPageWidthInch(driver, {
        .name    = "CustomPageWidthInch",
        .shown   = ShowLength<&Driver::XResolution>, .entered = EnterLength<&Driver::XResolution> }),

    CustomPageLengthInch(driver, {
        .name    = "CustomPageLengthInch",
        .shown   = ShowLength<&Driver::YResolution>, .entered = EnterLength<&Driver::YResolution> }),

    AddPageSizeEnabled(driver, {
        .name    = "AddPageSizeEnabled",
        .enabled = HasRoomForPageSize,
        .choice  = OnOff() }),

    DeletePageSizeEnabled(driver, {
        .name    = "DeletePageSizeEnabled",
        .enabled = IsPageSizeDeletable,
        .choice  = OnOff() }),

    BorderModeMethod(driver, {
        .name    = "BorderModeMethod", .saved = true,
        .enabled = false,                                   // borders are left to size detection
        .choice  = [](Driver& d) { return CanDetectSize(d) ? List({1, 2, 3}) : Single(1); }, .disabled = 1,
        .texts   = {{1, "Framing"}, {2, "Auto-detection"}, {3, "Auto-detect with Margin"}} }),

    BorderMarginMM(driver, {
        .name    = "BorderMarginMM", .saved = true,
        .enabled = Reads<&Driver::BorderMode, 3>, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return Range(d.m_BorderMarginRange); },
        .text    = MillimetresAsText,
        .notify  = true }),

    BorderMode(driver, {
        .name    = "BorderMode", .id = 1811,
        .enabled = EnabledAs<&Driver::BorderModeMethod>,
        .choice  = List({0, 1, 2, 3}),
        .texts   = {{0, "Standard Page Size"}, {1, "Framing"}, {2, "Auto-detection"}, {3, "Auto-detect with Margin"}},
        .read    = ReadBorderMode, .write = SetBorderMode,
        .twain   = 0x8031 }),

    TagSpreadSize(driver, {
        .name    = "TagSpreadSize", .id = 1831, .saved = true,
        .enabled = &Driver::m_bSpreadSizeAvailable, .panel = Panel::OffUnlessIdle,
        .choice  = OnOff(),
        .notify  = true,
        .twain   = 0x8037 }),

    TagRotationPage(driver, {
        .name    = "TagRotationPage", .saved = true,
        .enabled = HasTurnedPages,
        .choice  = OnOff(),
        .read    = IsPageTurned, .write = [](LongTag&, int, const int&) {} }), // the page size says how the page lies

    RecognizeDirection(driver, {
        .name    = "RecognizeDirection", .id = TagId::RecognizeDirection, .saved = true,
        .enabled = CanDetectSize,
        .choice  = OnOff(),
        .write   = SetRecognition,
        .notify  = true,
        .twain   = 0x803B }),

    RecognizedAngle(driver, {
        .name    = "RecognizedAngle", .id = 1841,
        .choice  = List({0, 1, 2, 3, 4}, 1) }),

    PageSizeLegal(driver, {
        .name    = "PageSizeLegal", .id = 2164,
        .choice  = OnOff(),
        .read    = IsPageLegal, .write = SetPageLegal,
        .holders = OnlyPageSize,
        .twain   = 0x804F }),

    PageSizeRotated(driver, {
        .name    = "PageSizeRotated", .id = 2165,
        .enabled = HasTurnedPages,
        .choice  = OnOff(),
        .read    = IsPageTurned,
        .write   = [](LongTag& tag, int, const int& rotated) { tag.driver.PageSize.SelectRotation(rotated != 0); },
        .holders = OnlyPageSize,
        .twain   = 0x8050 }),

    LastPageSide(driver, {
        .name    = "LastPageSide", .id = TagId::LastPageSide,
        .choice  = OnOff(),
        .twain   = 0x18063 })
{}
// clang-format on
