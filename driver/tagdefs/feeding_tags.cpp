// Where sheets come from, which sides are read, and what separates or skips them
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/text_helpers.h"
#include <algorithm>

static bool Has(Driver& d, unsigned feature) { return (d.m_dwFeatures & feature) != 0; }

// ---- Separation of jobs
static Choice JobSeparations(Driver& d) {
    return d.ScanType.GetLongManualFeed(0) == ScanTypeC::Flatbed ? Single(0) : List({0, 1, 2});
}
static void SetJobSep(LongTag& tag, int index, const int& mode) {
    Driver& d = tag.driver;
    const int before = tag.GetLong(index);
    tag.Store(index, mode);
    const int now = tag.GetLong(index);
    if (now == before || now == 0) return;
    if (before == 0) KorHostInfo::SetBatchSepApp(1); // a program in which it was switched on can use it
    if (d.TagBatchPartitionEx != 0) return;
    Busy setter(tag);
    d.TagBatchPartitionEx = 0x10000; // patch codes separate, if nothing else does
}
static Choice BatchPartitions(Driver& d) {
    using namespace BatchPartition;
    const bool byPanel =
        d.m_bBatchPartitionPanel && (d.PanelMode.IsEnabled() || d.m_dwPanelFlags & PanelFlag::NoWindow);
    const bool automatic = d.m_bBatchPartitionAuto && d.NotSeparateButton != 1 && d.DocumentPlace != FlatbedPlace;
    if (byPanel) return automatic ? List({None, EveryStart, AtPanel}) : List({None, AtPanel});
    return automatic ? List({None, EveryStart}) : Single(None);
}
static void SetBatchPartition(LongTag& tag, int index, const int& value) {
    Driver& d = tag.driver;
    tag.Store(index, value);
    const bool separates = tag.GetLong(index) != 0;
    if (separates && !d.m_bBatchPartitionPatch) d.PatchcodeEnable = 0; // first: DetectJobSep looks at both
    if (separates || d.PatchcodeEnable == 0) FollowInDetectJobSep(d, index, separates);
    d.UserPreference.OnSettingChanged();
}

// ---- Place and sides
static Choice DocumentPlaces(Driver& d) {
    if (HasFlatbedAndFeeder(d)) return List({AnyPlace, FlatbedPlace, FeederPlace});
    if (Has(d, ModelFeature::Flatbed)) return List({AnyPlace, FlatbedPlace});
    return Has(d, ModelFeature::Feeder) ? List({AnyPlace, FeederPlace}) : Single(AnyPlace);
}
// Settings files hold it, but not the side.
static void StoreScanType(Driver& d) { d.ScanType.Store(0, d.ScanType.Read(0)); }
static void SetPlaceAutomatic(LongTag& tag, int, const int& on) {
    LongTag& place = tag.driver.DocumentPlace;
    if (on == 1)
        place = AnyPlace;
    else if (on == 0 && place == AnyPlace)
        place = FeederPlace;
}
// The place that a model without a choice has
static int OnlyPlace(Driver& d) {
    if (Has(d, ModelFeature::Flatbed)) return FlatbedPlace;
    return Has(d, ModelFeature::Feeder) ? FeederPlace : AnyPlace;
}
static int ReadTwainPlace(LongTag& tag, int index) {
    const int place = tag.driver.DocumentPlace.GetLong(index);
    if (place != AnyPlace || HasFlatbedAndFeeder(tag.driver)) return place;
    return Has(tag.driver, ModelFeature::Flatbed) ? FlatbedPlace : FeederPlace;
}
static bool HasSides(Driver& d) {
    return Has(d, ModelFeature::Feeder) && (!Has(d, ModelFeature::Flatbed) || d.DocumentPlace == FeederPlace);
}
static Choice ScanningSides(Driver& d) {
    return Has(d, ModelFeature::BothSides) && d.DocumentPlace == FeederPlace ? OnOff() : Single(0);
}

// ---- Feeding
static const std::vector<ValueText> feedings = {
    {0, "Standard Feeding"}, {1, "Manual Feeding"}, {2, "Panel-Feeding"}, {3, "Automatic Feeding"}};

static Choice FeedOptions(Driver& d) {
    ChoiceValues options;
    options.push_back(StandardFeeding);
    if (Has(d, ModelFeature::PanelFeeding)) options.push_back(PanelFeeding);
    if (Has(d, ModelFeature::AutoFeeding) && d.DocumentPlace != FlatbedPlace) options.push_back(AutomaticFeeding);
    return List(options);
}
static int ReadFeedOption(LongTag& tag, int index) {
    Driver& d = tag.driver;
    const int option = tag.Stored(index);
    if (option != AutomaticFeeding) return option;
    return d.DocumentPlace == FlatbedPlace || d.m_ManualFeedPanelWait.IsRunning() ? PanelFeeding : option;
}
static Choice Feedings(Driver& d) {
    const Choice options = d.FeedOption.GetChoice();
    std::vector<int> all;
    all.reserve(size_t(options.GetCount()) + 1);
    for (int i = 0; i < options.GetCount(); ++i) all.push_back(options.GetLong(i));
    if (d.NotSeparateButton.IsEnabled()) all.insert(std::ranges::upper_bound(all, ManualFeeding), ManualFeeding);
    return List(all);
}
static int ReadFeeding(LongTag& tag, int) {
    return tag.driver.NotSeparateButton != 0 ? ManualFeeding : int(tag.driver.FeedOption);
}
static void SetFeeding(LongTag& tag, int, const int& feeding) {
    tag.driver.NotSeparateButton = feeding == ManualFeeding;
    if (feeding != ManualFeeding) tag.driver.FeedOption = feeding;
}

// ---- Blank pages
static bool IsBlankSkipOffered(Driver& d) { return d.m_BlankSkipSliceRange.supported; }
// The preview of the area dialog must show its page, blank or not.
static bool CanSkipBlankPages(Driver& d) {
    return IsBlankSkipOffered(d) && !SidesScanDifferently(d) && !d.m_OpenDialogs.IsOpen(DialogId::ExtendedArea);
}
static Choice Slices(Driver& d) {
    const RationalAreaC& range = d.m_BlankSkipSliceRange;
    return Range(range.minimum, range.maximum, {1, 1000}, range.defaultValue);
}
static std::string SliceText(Driver& d, int thousandths) {
    std::string text = TranslateFormat(&d, "%4.1f %%", thousandths / 10.0);
    ToLocaleDecimal(text);
    return text;
}
static int SliceInThousandths(Driver& d, int index) {
    return (d.BlankSkipSlice.GetRational(index) * 1000).IntegerPart();
}
static Row<int> SliceView(const char* name, int id, bool (*enabled)(Driver&), int twain) {
    return {.name = name,
            .id = id,
            .enabled = enabled,
            .choice =
                [](Driver& d) {
                    const RationalAreaC& range = d.m_BlankSkipSliceRange;
                    return Range(range.minimum * 1000, range.maximum * 1000, 1, range.defaultValue * 1000);
                },
            .disabled = [](Driver& d) { return SliceInThousandths(d, 0); },
            .text = SliceText,
            .read = [](LongTag& tag, int index) { return SliceInThousandths(tag.driver, index); },
            .write =
                [](LongTag& tag, int index, const int& value) {
                    tag.driver.BlankSkipSlice.SetRational(index, {value, 1000});
                },
            .holders = [](Driver& d) { return TagGroup{&d.BlankSkipSlice}; },
            .twain = twain};
}

// ---- TagReadPage and ScanSide
using namespace SidesCode;

// A model that reads both sides also reads both to find a blank page.
static int SkipBlankCode(Driver& d) { return Has(d, ModelFeature::BothSides) ? BothSides | SkipBlank : SkipBlank; }

static Choice ReadPages(Driver& d) {
    const bool bothSides = Has(d, ModelFeature::BothSides), backOnly = Has(d, ModelFeature::BackOnly);
    const bool backFirst = Has(d, ModelFeature::BackFirst), blank = d.TagBlankSkip.IsEnabled();
    ChoiceValues codes;
    const auto offer = [&](int code, bool possible) {
        if (possible) codes.push_back(code);
    };
    offer(AutomaticPlace, HasFlatbedAndFeeder(d));
    offer(AutomaticPlace | BackFirst, HasFlatbedAndFeeder(d) && bothSides && backOnly);
    offer(Flatbed, Has(d, ModelFeature::Flatbed));
    if (Has(d, ModelFeature::Feeder)) {
        offer(0, true);
        offer(BothSides, bothSides);
        offer(SkipBlankCode(d), blank);
        offer(BothSides | BackFirst, bothSides && backFirst);
        offer(BothSides | SkipBlank | BackFirst, bothSides && backFirst && blank);
        offer(BackFirst, bothSides && backOnly);
    }
    return List(codes);
}
static int ReadReadPage(LongTag& tag, int index) {
    Driver& d = tag.driver;
    const bool blank = d.TagBlankSkip.GetLong(index) != 0;
    const int order = d.ReverseScanType.GetLong(index) != 0 ? BackFirst : 0;
    if (d.TagSpreadSize != 0) return BothSides | order | (blank ? SkipBlank : 0);
    switch (d.ScanType) {
    case ScanTypeC::Automatic:
        if (HasFlatbedAndFeeder(d)) return AutomaticPlace | order | (blank ? SkipBlank : 0);
        return order | (blank ? BothSides | SkipBlank : 0);
    case ScanTypeC::Flatbed: return Flatbed | order;
    case ScanTypeC::Duplex: return BothSides | order;
    default: return order | (blank ? SkipBlankCode(d) : 0);
    }
}
static void SetScanType(Driver& d, int index, int type, bool skipBlank) {
    d.ScanType.SetLong(index, type);
    d.TagBlankSkip.SetLong(index, skipBlank);
}
static void SetReadPage(LongTag& tag, int index, const int& code) {
    Driver& d = tag.driver;
    const bool blank = code & SkipBlank;
    d.ReverseScanType.SetLong(index, code & BackFirst);
    if (code & AutomaticPlace)
        SetScanType(d, index, ScanTypeC::Automatic, blank);
    else if (code & Flatbed)
        SetScanType(d, index, ScanTypeC::Flatbed, blank);
    else
        SetScanType(d, index, !blank && code & BothSides ? ScanTypeC::Duplex : ScanTypeC::Feeder, blank);
}

static Choice ScanSides(Driver& d) {
    ChoiceValues codes;
    if (HasFlatbedAndFeeder(d)) codes.push_back(AutomaticPlace);
    if (Has(d, ModelFeature::Flatbed)) codes.push_back(Flatbed);
    if (Has(d, ModelFeature::Feeder)) {
        codes.push_back(0);
        const bool free = d.TwainScanMode == 0;
        if (free && Has(d, ModelFeature::BothSides)) codes.push_back(BothSides);
        if (free && IsBlankSkipOffered(d)) codes.push_back(SkipBlankCode(d));
    }
    return List(codes);
}
static int ReadScanSide(LongTag& tag, int index) {
    Driver& d = tag.driver;
    const int type = d.ScanType.GetLong(index);
    if (type == ScanTypeC::Automatic && HasFlatbedAndFeeder(d)) return AutomaticPlace;
    if (type == ScanTypeC::Flatbed) return Flatbed;
    if (type == ScanTypeC::Duplex) return BothSides;
    if (d.TagSpreadSize != 0) return Folio;
    return d.TagBlankSkip.GetLong(index) != 0 ? SkipBlankCode(d) : 0;
}
static void SetScanSide(LongTag& tag, int index, const int& code) {
    Driver& d = tag.driver;
    d.TagSpreadSize.SetLong(index, (code & Folio) != 0);
    if (code & AutomaticPlace)
        SetScanType(d, index, ScanTypeC::Automatic, false);
    else if (code & Flatbed)
        SetScanType(d, index, ScanTypeC::Flatbed, false);
    else if (code & SkipBlank)
        SetScanType(d, index, ScanTypeC::Feeder, true);
    else
        SetScanType(d, index, code & BothSides ? ScanTypeC::Duplex : ScanTypeC::Feeder, false);
}

// clang-format off
FeedingTags::FeedingTags(Driver& driver) :
    JobSepDetected(driver, {
        .name    = "JobSepDetected", .id = TagId::JobSepDetected,
        .choice  = OnOff(),
        .twain   = 0x8013 }),

    DetectJobSep(driver, {
        .name    = "DetectJobSep", .id = TagId::DetectJobSep, .saved = true, .sticky = false,
        .choice  = JobSeparations, .texts = {{0, "Off"}, {1, "Scan Separator"}, {2, "Eject Separator"}},
        .write   = SetJobSep,
        .notify  = true }),

    DocumentPlace(driver, {
        .name    = "DocumentPlace", .saved = true,
        .panel   = Panel::OffUnlessIdle,
        .choice  = DocumentPlaces, .texts = {{0, "Auto"}, {1, "Flatbed"}, {2, "Feeder"}},
        .notify  = true, .panelItems = {TagId::ScanSide}, .after = StoreScanType }),

    TwainScanTypeAuto(driver, {
        .name    = "TwainScanTypeAuto", .id = 2175, .indexed = false,
        .choice  = [](Driver& d) { return HasFlatbedAndFeeder(d) ? OnOff() : Single(0); },
        .read    = [](LongTag& tag, int) -> int {
            return HasFlatbedAndFeeder(tag.driver) && tag.driver.DocumentPlace == AnyPlace; },
        .write   = SetPlaceAutomatic,
        .twain   = 0x805E }),

    TwainDocumentPlace(driver, {
        .name    = "TwainDocumentPlace", .id = 2177,
        .choice  = [](Driver& d) { return HasFlatbedAndFeeder(d) ? DocumentPlaces(d) : Single(OnlyPlace(d)); },
        .read    = ReadTwainPlace,
        .write   = [](LongTag& tag, int index, const int& place) { tag.driver.DocumentPlace.SetLong(index, place); },
        .twain   = 0x8062 }),

    ScanningSide(driver, {
        .name    = "ScanningSide",
        .enabled = HasSides, .panel = Panel::OffUnlessIdle,
        .choice  = ScanningSides, .texts = {{0, "Simplex"}, {1, "Duplex"}},
        .notify  = true, .panelItems = {TagId::ScanSide}, .changed = StoreScanType }),

    ScanAheadEx(driver, {
        .name    = "ScanAheadEx",
        .read    = [](LongTag& tag, int index) { return tag.driver.ScanAhead.GetLong(index); } }),

    ManualFeedEx(driver, {
        .name    = "ManualFeedEx", .id = 2140,
        .panel   = Panel::OffUnlessIdle,
        .choice  = Feedings, .texts = feedings,
        .read    = ReadFeeding, .write = SetFeeding,
        .parts   = [](Driver& d) { return TagGroup{&d.NotSeparateButton, &d.FeedOption}; },
        .twain   = 0x8003 }),

    ManualFeedDlg(driver, {
        .name    = "ManualFeedDlg",
        .mirrors = [](Driver& d) -> LongTag& { return d.ManualFeedEx; } }),

    FeedOption(driver, {
        .name    = "FeedOption", .saved = true,
        .choice  = FeedOptions, .texts = {{0, "Standard Feeding"}, {2, "Panel-Feeding"}, {3, "Automatic Feeding"}},
        .read    = ReadFeedOption,
        .notify  = true }),

    NotSeparateButton(driver, {
        .name    = "NotSeparateButton", .saved = true,
        .enabled = [](Driver& d) { return Has(d, ModelFeature::NotSeparate); },
        .choice  = OnOff(),
        .notify  = true, .changed = SendSeparationKeyToScanner }),

    TagBlankSkip(driver, {
        .name    = "TagBlankSkip", .id = TagId::TagBlankSkip, .saved = true,
        .enabled = CanSkipBlankPages,
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = OnOff(),
        .notify  = true, .panelItems = {TagId::ScanSide},
        .twain   = 0x8001 }),

    BlankSkipCompatible(driver, {
        .name    = "BlankSkipCompatible", .id = 1793,
        .enabled = IsBlankSkipOffered,
        .choice  = OnOff(), .disabled = 0,
        .mirrors = [](Driver& d) -> LongTag& { return d.TagBlankSkip; } }),

    BlankSkipSlice(driver, {
        .name    = "BlankSkipSlice", .id = 5441, .saved = true,
        .enabled = IsBlankSkipOffered, .panel = Panel::OffUnlessIdle,
        .choice  = Slices,
        .entered = [](RationalTag& tag, const std::string& text) { tag.SetRational(0, NumberFromText(text)); },
        .notify  = true,
        .twain   = 0x801A }),

    BlankSkipSliceEx(driver, SliceView("BlankSkipSliceEx", 0, [](Driver& d) {
        return d.ScanType != ScanTypeC::Duplex && d.TagBlankSkip != 0 && d.ScanSide.IsEnabled(); }, 0)),
    BlankSkipSliceCompatible(driver, SliceView("BlankSkipSliceCompatible", 1794, IsOn<&Driver::TagBlankSkip>, 0x8002)),

    ReverseScanType(driver, {
        .name    = "ReverseScanType", .id = 1797, .saved = true,
        .enabled = &Driver::m_bReverseScanTypeSupported, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Has(d, ModelFeature::BothSides) ? OnOff() : Single(0); },
        .notify  = true, .panelItems = {TagId::ScanSide},
        .twain   = 0x800E }),

    TagReadPage(driver, {
        .name    = "TagReadPage",
        .enabled = Reads<&Driver::TwainScanMode, 0>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = ReadPages,
        .disabled = [](Driver& d) { return d.ReverseScanType != 0 ? 1 : 0; },
        .texts   = {{0, "Front"}, {1, "Back"}, {2, "Duplex(Front-Back)"}, {3, "Duplex(Back-Front)"},
                    {4, "BlankSkip(Front Only)"}, {5, "BlankSkip(Back Only)"}, {6, "BlankSkip(Front-Back)"},
                    {7, "BlankSkip(Back-Front)"}, {16, "Flatbed"}, {32, "Auto"}},
        .read    = ReadReadPage, .write = SetReadPage,
        .panelItems = {TagId::ScanSide} }),

    ScanSide(driver, {
        .name    = "ScanSide",
        .enabled = Reads<&Driver::TwainScanMode, 0>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = ScanSides,
        .disabled = [](Driver& d) -> int {
            return HasFlatbedAndFeeder(d) ? AutomaticPlace : Has(d, ModelFeature::Flatbed) ? Flatbed : 0; },
        .texts   = {{0, "Simplex"}, {2, "Duplex"}, {4, "Skip blank page"}, {6, "Skip blank page"}, {8, "Folio"},
                    {16, "Flatbed"}, {32, "Auto"}},
        .read    = ReadScanSide, .write = SetScanSide,
        .panelItems = {TagId::ScanSide} }),

    TagScanWait(driver, {
        .name    = "TagScanWait", .id = 1792, .saved = true,
        .enabled = [](Driver& d) { return d.m_ScanWaitRange.supported && d.IsAutoFeedMode(); },
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return Range(d.m_ScanWaitRange); },
        .text    = [](Driver& d, int seconds) { return TranslateFormat(&d, "%d sec", seconds); },
        .notify  = true,
        .twain   = 0x8004 }),

    TagScanWaitDlg(driver, {
        .name    = "TagScanWaitDlg",
        .enabled = [](Driver& d) { return d.TagScanWait.IsEnabled() && d.DocumentPlace != FlatbedPlace; },
        .mirrors = [](Driver& d) -> LongTag& { return d.TagScanWait; } }),

    TagBatchPartition(driver, {
        .name    = "TagBatchPartition", .id = 1803, .saved = true,
        .enabled = IsOn<&Driver::ManualFeedEx>,
        .choice  = BatchPartitions, .texts = {{0, "None"}, {1, "Auto"}, {2, "Panel"}},
        .write   = SetBatchPartition,
        .notify  = true,
        .twain   = 0x800F })
{}
// clang-format on
