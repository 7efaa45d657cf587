// The imprinter prints on the paper, the add-on into the image; both take the same text.
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/dialogs/addon_dialog.h"
#include "driver/tagdefs/tag_rules.h"
#include <strings.h>

// ---- Printers and font ----

static int ReadEitherPrinter(LongTag& tag, int) {
    return tag.driver.EndorserPrintType == 1 || tag.driver.EndorserAddonEnable == 1;
}
static void SwitchBothPrinters(LongTag& tag, int, const int& on) {
    if (on != 0 && on != 1) return;
    tag.driver.EndorserPrintType = on;
    tag.driver.EndorserAddonEnable = on;
}
static bool IsAnyPrinterThere(Driver& d) {
    return d.EndorserPrintType.IsEnabled() || d.EndorserAddonEnable.IsEnabled();
}

static std::string ReadFont(TextTag& tag, int) { return tag.driver.EndorserSmallFont != 0 ? "Small" : "Standard"; }
static void ChooseFont(TextTag& tag, int, const std::string& name) {
    if (strcasecmp(name.c_str(), "Small") == 0) tag.driver.EndorserSmallFont = 1;
    if (strcasecmp(name.c_str(), "Standard") == 0) tag.driver.EndorserSmallFont = 0;
}

// The values 0 and 1, of which a model may lack one
static Choice OfferTwo(bool first, bool second) { return first && second ? OnOff() : Single(first ? 0 : 1); }

// ---- Direction: the order of the characters is a view of the orientation ----

static int ReadOrder(LongTag& tag, int) {
    const int orientation = tag.driver.EndorserOrientation;
    return orientation == 2 || orientation == 3;
}
static void ChooseOrder(LongTag& tag, int index, const int& rightToLeft) {
    static constexpr int ORIENTATIONS[2][4] = {{1, 4, 1, 4}, {3, 2, 3, 2}}; // by the one before
    if (rightToLeft != 0 && rightToLeft != 1) return;
    const int before = tag.driver.EndorserOrientation;
    if (before >= 1 && before <= 4) tag.driver.EndorserOrientation = ORIENTATIONS[rightToLeft][before - 1];
    tag.Store(index, rightToLeft);
}

// ---- Counters ----

static const std::vector<ValueText> triggers = {
    {0, "New File"},  {1, "Separator"},  {2, "New File or Separator"}, {3, "Every Page"}, {4, "Never"},
    {5, "File Mark"}, {6, "Batch Mark"}, {7, "File or Batch Mark"}};
static constexpr int Never = 4;

// Start, step and restart of both counters share their limits.
template <const CapabilityRange& range> static Row<int> CounterValue(const char* name, int id) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = [](Driver& d) { return range.supported && d.EndorserEnable != 0; },
            .choice = [](Driver&) { return Range(range); }};
}
static Row<int> Trigger(const char* name, int id, Choice (*choice)(Driver&)) {
    return {.name = name,
            .id = id,
            .saved = true,
            .enabled = IsOn<&Driver::EndorserEnable>,
            .panel = Panel::OffUnlessIdle,
            .choice = choice,
            .disabled = Never,
            .texts = triggers,
            .notify = true};
}
static Choice IncReasons(Driver& d) { return d.GetEndorserIncReasonChoice(d.m_lEndorserIncReason); }
static Choice IncReasons2(Driver& d) { return d.GetEndorserIncReasonChoice(d.m_lEndorserIncReason2); }
static Choice ResetReasons(Driver& d) { return d.GetEndorserResetReasonChoice(d.m_lEndorserResetReason); }
static Choice ResetReasons2(Driver& d) { return d.GetEndorserResetReasonChoice(d.m_lEndorserResetReason2); }

template <auto first, auto second> static TagGroup BothCounters(Driver& d) { return {&(d.*first), &(d.*second)}; }
// The counter dialog edits the counter that was chosen before it opened.
template <auto first, auto second> static Row<int> OfChosenCounter(const char* name) {
    return {.name = name,
            .mirrors = [](Driver& d) -> LongTag& { return d.EndorserCounterIndex == 2 ? d.*second : d.*first; },
            .holders = BothCounters<first, second>};
}

// clang-format off
EndorserTags::EndorserTags(Driver& driver) :
    EndorserPrintType(driver, {
        .name    = "EndorserPrintType", .id = 4204, .saved = true,
        .enabled = &Driver::m_bImprinterAvailable,
        .choice  = OnOff(),
        .notify  = true, .after = EnableEndorserTextControls }),

    EndorserAddonEnable(driver, {
        .name    = "EndorserAddonEnable", .id = 5335, .saved = true,
        .enabled = &Driver::m_bEndorserAddonSupported,
        .choice  = OnOff(),
        .notify  = true, .after = EnableEndorserTextControls }),

    EndorserEnable(driver, {
        .name    = "EndorserEnable",
        .enabled = IsAnyPrinterThere,
        .choice  = OnOff(),
        .read    = ReadEitherPrinter, .write = SwitchBothPrinters }),

    EndorserAddonType(driver, {
        .name    = "EndorserAddonType", .id = 5326, .saved = true,
        .enabled = Reads<&Driver::EndorserAddonEnable, 1>, .panel = Panel::OffUnlessIdle,
        .choice  = List({0, 1, 2}),
        .texts   = {{0, "Black on White"}, {1, "White on Black"}, {2, "Black or Image"}},
        .notify  = true }),

    EndorserSmallFont(driver, {
        .name    = "EndorserSmallFont", .saved = true,
        .enabled = IsOn<&Driver::EndorserEnable>,
        .choice  = OnOff(), .disabled = [](Driver& d) { return d.EndorserSmallFont.Stored(0); } }),

    EndorserFont(driver, {
        .name    = "EndorserFont", .id = 4200,
        .enabled = IsOn<&Driver::EndorserEnable>,
        .choice  = Texts({{"Standard"}, {"Small"}}, "Standard"), .disabled = "Standard",
        .read    = ReadFont, .write = ChooseFont,
        .holders = [](Driver& d) { return TagGroup{&d.EndorserSmallFont}; } }),

    LastPageEndorser(driver, {
        .name    = "LastPageEndorser", .id = TagId::LastPageEndorser,
        .choice  = AnyText("") }),

    EndorserString(driver, {
        .name    = "EndorserString", .id = TagId::EndorserString, .saved = true,
        .choice  = AnyText(""),
        .notify  = true }),

    EndorserStringEx(driver, {
        .name    = "EndorserStringEx",
        .enabled = IsOn<&Driver::EndorserEnable>,
        .choice  = Any(), .disabled = "",
        .mirrors = [](Driver& d) -> TextTag& { return d.EndorserString; } }),

    EndorserTiming(driver, {
        .name    = "EndorserTiming", .id = 5333, .saved = true,
        .enabled = IsOn<&Driver::EndorserEnable>, .panel = Panel::OffUnlessIdle,
        .choice  = OnOff(),
        .texts   = {{0, "Every Page"}, {1, "New File"}},
        .notify  = true }),

    EndorserCharacterOrder(driver, {
        .name    = "EndorserCharacterOrder", .id = 5334, .saved = true,
        .enabled = IsOn<&Driver::EndorserEnable>,
        .choice  = OnOff(), .texts = {{0, "Left to Right"}, {1, "Right to Left"}},
        .read    = ReadOrder, .write = ChooseOrder,
        .holders = [](Driver& d) { return TagGroup{&d.EndorserOrientation}; },
        .notify  = true }),

    EndorserXOffset(driver, {
        .name    = "EndorserXOffset", .id = 5052, .saved = true,
        .enabled = [](Driver& d) { return d.m_EndorserXOffsetRange.supported && d.EndorserAddonEnable != 0; },
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return Range(d.m_EndorserXOffsetRange); },
        .notify  = true }),

    EndorserYOffset(driver, {
        .name    = "EndorserYOffset", .id = 1413, .saved = true,
        .enabled = [](Driver& d) { return d.m_EndorserYOffsetRange.supported && d.EndorserEnable != 0; },
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return Range(d.m_EndorserYOffsetRange); },
        .notify  = true }),

    EndorserOrientation(driver, {
        .name    = "EndorserOrientation", .id = 4199, .saved = true,
        .enabled = IsOn<&Driver::EndorserEnable>, .panel = Panel::OffUnlessIdle,
        .choice  = List({1, 2, 3, 4}),
        .disabled = 1, .texts = quarterTurns,
        .notify  = true }),

    EndorserIncStart   (driver, CounterValue<ModelSettings::m_EndorserIncStartRange>  ("EndorserIncStart",    1412)),
    EndorserIncStep    (driver, CounterValue<ModelSettings::m_EndorserIncStepRange>   ("EndorserIncStep",     4198)),
    EndorserIncRestart (driver, CounterValue<ModelSettings::m_EndorserIncRestartRange>("EndorserIncRestart",  5414)),
    EndorserIncStart2  (driver, CounterValue<ModelSettings::m_EndorserIncStartRange>  ("EndorserIncStart2",   5332)),
    EndorserIncStep2   (driver, CounterValue<ModelSettings::m_EndorserIncStepRange>   ("EndorserIncStep2",    5330)),
    EndorserIncRestart2(driver, CounterValue<ModelSettings::m_EndorserIncRestartRange>("EndorserIncRestart2", 5415)),

    EndorserIncReason   (driver, Trigger("EndorserIncReason",    5327, IncReasons)),
    EndorserResetReason (driver, Trigger("EndorserResetReason",  5328, ResetReasons)),
    EndorserIncReason2  (driver, Trigger("EndorserIncReason2",   5329, IncReasons2)),
    EndorserResetReason2(driver, Trigger("EndorserResetReason2", 5331, ResetReasons2)),

    EndorserCounterLength(driver, {
        .name    = "EndorserCounterLength",
        .choice  = Range(1, 9, 1, 9) }),

    EndorserCounterLength2(driver, {
        .name    = "EndorserCounterLength2",
        .enabled = &Driver::m_bTwoCounterLengths,
        .choice  = Range(1, 9, 1, 9) }),

    EndorserBackSlashChar(driver, {
        .name    = "EndorserBackSlashChar", .id = 1838, .saved = true,
        .enabled = &Driver::m_bEndorserBackSlashSupported, .panel = Panel::OffUnlessIdle,
        .choice  = List({0, 1, 2}),
        .notify  = true }),

    EndorserCounterIndex(driver, { .name = "EndorserCounterIndex" }),

    EndorserIncStartDlg(driver,
        OfChosenCounter<&Driver::EndorserIncStart, &Driver::EndorserIncStart2>("EndorserIncStartDlg")),
    EndorserIncStepDlg(driver,
        OfChosenCounter<&Driver::EndorserIncStep, &Driver::EndorserIncStep2>("EndorserIncStepDlg")),
    EndorserIncReasonDlg(driver,
        OfChosenCounter<&Driver::EndorserIncReason, &Driver::EndorserIncReason2>("EndorserIncReasonDlg")),
    EndorserIncRestartDlg(driver,
        OfChosenCounter<&Driver::EndorserIncRestart, &Driver::EndorserIncRestart2>("EndorserIncRestartDlg")),
    EndorserResetReasonDlg(driver,
        OfChosenCounter<&Driver::EndorserResetReason, &Driver::EndorserResetReason2>("EndorserResetReasonDlg")),

    EndorserSide(driver, {
        .name    = "EndorserSide", .id = 1143, .saved = true,
        .choice  = [](Driver& d) { return OfferTwo(d.m_bEndorserFrontAvailable, d.m_bEndorserBackAvailable); } }),

    EndorserType(driver, {
        .name    = "EndorserType", .id = 1142, .saved = true,
        .choice  = [](Driver& d) { return OfferTwo(d.m_bEndorserType0Available, d.m_bEndorserType1Available); } })
{}
// clang-format on
