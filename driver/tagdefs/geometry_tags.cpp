// Resolution, orientation and scan area.
// An orientation counts quarter turns from 1. Only ScanOrientation and DataOrientation keep a value: that of the page
// in the feeder and that of the image for the host. The other three show the two in other terms.
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"

static const std::vector<ValueText> pages = {{1, "Portrait"}, {2, "Landscape"}, {3, "180-Degrees"}, {4, "270-Degrees"}};

static std::string DotsPerInch(Driver& driver, Rational resolution) {
    return TranslateFormat(&driver, "%d dpi", resolution.IntegerPart());
}

static int TurnsBetween(int from, int to) {
    return (Turn::OfSetting(to) + Turn::OfSetting(from).Inverse()).AsSetting();
}
// Two and three bits a pixel are delivered as they were scanned.
static bool CannotTurnImage(Driver& driver) {
    const int bits = driver.BitsPerSample;
    return driver.SamplesPerPixel == 1 && (bits == 2 || bits == 3);
}

static Choice ScanOrientations(Driver& driver) {
    if (!driver.m_bScanOrientationSupported || !driver.m_bAnyOrientation) return Single(1);
    const int standard = driver.m_lScanOrientationDefault;
    return driver.CanRotatePageSize() ? List({1, 2, 3, 4}, standard) : List({1, 3}, standard);
}
static void SetScanOrientation(LongTag& tag, int index, const int& value) {
    Driver& driver = tag.driver;
    if (!Busy::Is(tag) && tag.Get(index) != value) { // what follows it sets it again
        Busy setter(tag);
        const bool sideways = Turn::OfSetting(value).IsSideways();
        if (sideways && driver.OptionUnit.IsOptionBit3())
            driver.PageSize.SetPageDimensions(driver.PageSize.GetPageDimensions(), driver.TagRotationPage == 0);
        if (value >= 1 && value <= 4) driver.PageOrientation = sideways ? 2 : 1;
    }
    if (value == tag.Stored(index)) return;
    tag.Store(index, value);
    driver.ResetScanArea();
}

static Choice DataOrientations(Driver& driver) {
    if (!driver.m_bDataOrientationSupported || !driver.m_bAnyOrientation) return Single(1);
    return List({1, 2, 3, 4}, driver.m_lDataOrientationDefault);
}
static int ReadDataOrientation(LongTag& tag, int index) {
    Driver& driver = tag.driver;
    constexpr int Portrait = 1;
    if (driver.IsScanThread() && driver.RecognizeDirection != 0)
        return Portrait; // the text says how the page is turned
    const int orientation = driver.m_bAnyOrientation ? tag.Stored(index) : driver.ScanOrientation.GetLong(0);
    const bool ofScan = driver.m_bScanning && driver.IsScanThread();
    // The question for paper scans on the host's thread when blank pages are skipped.
    const bool ofHostsScan = driver.m_bInPanelPrescan || driver.m_bInScanPageLoaded;
    return ofScan || ofHostsScan ? driver.MapBackSideOrientation(orientation) : orientation;
}
static void SetDataOrientation(LongTag& tag, int index, const int& value) {
    LongTag& scanned = tag.driver.ScanOrientation;
    if (!tag.driver.m_bAnyOrientation && scanned.GetLong(index) != value) scanned.SetLong(index, value);
    const int before = tag.Stored(index);
    if (value == before) return;
    tag.Store(index, value);
    tag.driver.ResetScanArea();
    if (Turn::OfSetting(value).IsSideways() != Turn::OfSetting(before).IsSideways()) tag.driver.SearchWholePage();
}

static Choice PageOrientations(Driver& driver) {
    return driver.m_bAnyOrientation || driver.CanRotatePageSize() ? List({1, 2}) : List({1});
}
static int ReadPageOrientation(LongTag& tag, int index) {
    return tag.driver.DataOrientation == 4 ? 2 : tag.driver.DataOrientation.GetLong(index);
}
static void SetPageOrientation(LongTag& tag, int index, const int& value) {
    tag.driver.DataOrientation.SetLong(index, value);
    tag.driver.ScanOrientation.SetLong(0, TurnsBetween(1, value));
}

static Choice FeedOrientations(Driver& driver) {
    if (CannotTurnImage(driver)) return Single(1);
    const Choice scanned = driver.ScanOrientation.GetChoice();
    ChoiceValues edges;
    for (int edge : {1, 2, 4, 3})
        for (int entry = 0; entry < scanned.GetCount(); ++entry)
            if (TurnsBetween(scanned.GetLong(entry), driver.DataOrientation) == edge) edges.push_back(edge);
    return List(edges);
}
static int ReadFeedOrientation(LongTag& tag, int) {
    return TurnsBetween(tag.driver.ScanOrientation, tag.driver.DataOrientation);
}
static void SetFeedOrientation(LongTag& tag, int, const int& edge) {
    tag.driver.ScanOrientation.SetLong(0, TurnsBetween(edge, tag.driver.DataOrientation));
}

// Page and feed orientation in one number: four feed orientations for each page
static Choice TotalOrientations(Driver& driver) {
    const bool sideways = driver.CanRotatePageSize();
    if (CannotTurnImage(driver) || !driver.m_bAnyOrientation) return sideways ? List({1, 5}) : Single(1);
    return sideways ? Range(1, 8, 1, 1) : List({1, 3, 6, 8});
}
static int ReadTotalOrientation(LongTag& tag, int) {
    return tag.driver.PageOrientation * 4 + tag.driver.FeedOrientation - 4;
}
static void SetTotalOrientation(LongTag& tag, int, const int& value) {
    tag.driver.PageOrientation.SetLong(0, (value + 3) / 4);
    tag.driver.FeedOrientation.SetLong(0, (value + 3) % 4 + 1);
}

// clang-format off
GeometryTags::GeometryTags(Driver& driver) :
    XResolution(driver, {
        .name    = "XResolution", .id = TagId::XResolution, .saved = true, .sticky = false,
        .windows = Windows::EachIfSeveral,
        .enabled = [](Driver& d) { return d.DisableTags.IsTagEnabled(2); }, .panel = Panel::OffUnlessIdle,
        .text    = DotsPerInch,
        .notify  = true, .panelItems = {TagId::XResolution},
        .changed = [](Driver& d) { d.XResolution.UpdateAxisLengths(); } }),

    YResolution(driver, {
        .name    = "YResolution", .id = TagId::YResolution, .saved = true, .sticky = false,
        .windows = Windows::EachIfSeveral,
        .enabled = [](Driver& d) { return d.DisableTags.IsTagEnabled(2); }, .panel = Panel::OffUnlessIdle,
        .holders = [](Driver& d) {
            return d.YResolution.MayFollowHorizontal() ? TagGroup{&d.XResolution} : TagGroup{}; },
        .notify  = true, .panelItems = {TagId::YResolution},
        .changed = [](Driver& d) { d.YResolution.UpdateAxisLengths(); } }),

    ScanOrientation(driver, {
        .name    = "ScanOrientation", .id = 275, .saved = true, .sticky = false,
        .panel   = Panel::OffUnlessIdle,
        .choice  = ScanOrientations, .texts = quarterTurns,
        .write   = SetScanOrientation,
        .notify  = true, .notifyOnly = TagChange::Pop }),

    DataOrientation(driver, {
        .name    = "DataOrientation", .id = 276, .saved = true, .sticky = false,
        .panel   = Panel::OffUnlessIdle,
        .choice  = DataOrientations, .texts = pages,
        .read    = ReadDataOrientation, .write = SetDataOrientation,
        .notify  = true, .notifyOnly = TagChange::Pop,
        .twain   = 0x8069 }),

    PageOrientation(driver, {
        .name    = "PageOrientation",
        .choice  = PageOrientations, .texts = pages,
        .read    = ReadPageOrientation, .write = SetPageOrientation,
        .parts   = [](Driver& d) { return TagGroup{&d.DataOrientation}; } }),

    FeedOrientation(driver, {
        .name    = "FeedOrientation",
        .enabled = &Driver::m_bAnyOrientation,
        .choice  = FeedOrientations, .disabled = 1,
        .texts   = {{1, "Top edge first"}, {2, "Left edge first"}, {3, "Bottom edge first"}, {4, "Right edge first"}},
        .read    = ReadFeedOrientation, .write = SetFeedOrientation,
        .parts   = [](Driver& d) { return TagGroup{&d.ScanOrientation}; } }),

    TotalOrientation(driver, {
        .name    = "TotalOrientation",
        .choice  = TotalOrientations,
        .read    = ReadTotalOrientation, .write = SetTotalOrientation,
        .parts   = [](Driver& d) { return TagGroup{&d.DataOrientation, &d.ScanOrientation}; } }),

    SnapCoords(driver, {
        .name    = "SnapCoords", .saved = true, .lockable = false,
        .enabled = IsOn<&Driver::Units>,
        .choice  = OnOff(1) }),

    XPositionInch(driver, "XPositionInch", Horizontal, AreaValue::Position),
    YPositionInch(driver, "YPositionInch", Vertical, AreaValue::Position),
    ImageWidthInch(driver, "ImageWidthInch", Horizontal, AreaValue::Size),
    ImageLengthInch(driver, "ImageLengthInch", Vertical, AreaValue::Size),

    XPosition(driver, "XPosition", 286, XPositionInch),
    YPosition(driver, "YPosition", 287, YPositionInch),
    ImageWidth(driver, "ImageWidth", 256, ImageWidthInch),
    ImageLength(driver, "ImageLength", 257, ImageLengthInch)
{}
// clang-format on
