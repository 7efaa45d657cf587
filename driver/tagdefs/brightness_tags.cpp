// Brightness, contrast, preview and timing
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/controls/window_helpers.h"
#include "sdklib/localisation.h"
#include "sdklib/tags/tag_scopes.h"
#include "sdklib/tags/tag_text.h"

static Choice FoldedChoice(LongTag& automatic, LongTag& manual, int isAuto, int lowestLevel, int highestLevel) {
    const Choice switches = automatic.GetChoice();
    if (switches.GetLong(Choice::First) != 0) return Single(isAuto);
    return Range(switches.GetLong(Choice::Last) == 1 ? isAuto : lowestLevel, highestLevel, 1,
                 switches.defaultValue == 1 ? isAuto : manual.GetChoice().defaultValue);
}
static int ReadBrightnessOfScan(LongTag& tag, int index) {
    WriteDriverLogF("BrightnessC::GetLong In, Window %d", int(tag.driver.Window));
    const int value = ReadFolded<&Driver::BrightnessAuto, &Driver::BrightnessManual, BrightnessIsAuto>(tag, index);
    WriteDriverLogF("BrightnessC::GetLong Out(%d)", value);
    return value;
}
// Where text is enhanced, the page gets its brightness behind the scan, and that is the one which the host means.
static int ReadBrightness(LongTag& tag, int index) {
    Driver& d = tag.driver;
    return d.FilterTextEnhanced != 0 ? d.TextEnhanceBrightness.GetLong(index) : ReadBrightnessOfScan(tag, index);
}
// The scan's follows it: dialogs give that one to the back and to further windows.
static void SetBrightness(LongTag& tag, int index, const int& value) {
    Driver& d = tag.driver;
    const int nearest = NearestFolded(tag, value, BrightnessIsAuto);
    WriteFolded<&Driver::BrightnessAuto, &Driver::BrightnessManual, BrightnessIsAuto>(tag, index, nearest);
    if (d.FilterTextEnhanced != 0 && nearest != BrightnessIsAuto)
        d.TextEnhanceBrightness.SetLong(index, BrightnessLevel(d, nearest));
}
static std::string ShowBrightnessOfPage(LongTag& tag, int index) {
    return tag.driver.FilterTextEnhanced != 0 ? ToText(tag.GetLong(index)) : ShowBrightness(tag, index);
}
// The user sees one brightness for each side of a sheet. It follows the first window of the side, and while the back
// has a brightness of its own, it is what the windows there read.
static void ShowOnSide(LongTag& front, LongTag& back, int index, int value) {
    const int window = front.driver.Window;
    if (window == 1) front.SetLong(index, value);
    if (window == -1) back.SetLong(index, value);
}
template <auto back> static int ReadInWindow(LongTag& tag, int index) {
    Driver& d = tag.driver;
    return d.Window < 0 && d.BrightnessBackEnabled != 0 ? (d.*back).GetLong(index) : tag.Stored(index);
}

static bool IsBrightnessAutoOffered(Driver& d) {
    const int kind = d.GetImageKind();
    if (!d.m_bAutoBrightness[kind] || !d.m_BrightnessAutoRange[kind].supported) return false;
    return kind != ImageKind::BiLevel || !d.m_FilterAscBrightnessRange.supported || d.FilterAsc.IsEnabled();
}
static Choice BrightnessAutoChoice(Driver& d) {
    const CapabilityRange& range = d.m_BrightnessAutoRange[d.GetImageKind()];
    return range.supported ? Range(range) : Single(0);
}
static void SetBrightnessAuto(LongTag& tag, int index, const int& on) {
    Driver& d = tag.driver;
    WriteDriverLogF("BrightnessAuto.SetLong(%d), Window %d", on, int(d.Window));
    tag.Store(index, on);
    ShowOnSide(d.BrightnessAutoFront, d.BrightnessAutoBack, index, on);
    WriteDriverLogF("BrightnessAuto.SetLong(%d) END", on);
}
static void SetBrightnessManual(LongTag& tag, int index, const int& value) {
    Driver& d = tag.driver;
    WriteDriverLogF("BrightnessManual.SetLong(%d), Window %d", value, int(d.Window));
    if (Busy::Is(tag)) return WriteDriverLog("BrightnessManualC::SetLong multiple calling. Return");
    Busy setter(tag);
    const int level = BrightnessLevel(d, value);
    tag.Store(index, level);
    ShowOnSide(d.BrightnessManualFront, d.BrightnessManualBack, index, level);
    WriteDriverLogF("BrightnessManual.SetLong(%d) END", level);
    if (d.m_pKorPanel) WriteDriverLogF("state %08x", d.m_pKorPanel->GetState());
}

static bool IsContrastManual(Driver& d) {
    if (d.m_HostAppInfo.bContrastAlways) return true;
    const int kind = d.GetImageKind();
    if (d.Gamma != 0 || !d.m_bAutoContrast[kind]) return false;
    return kind != ImageKind::BiLevel || (d.FilterTextEnhanced == 0 && DitherPattern(d) != DitherPatternOfScanner);
}
// Contrast is automatic where no level can be set, and only there.
static Choice ContrastAutoChoice(Driver& d) {
    const int on = !d.ContrastManual.IsEnabled();
    return Range(on, on, 1, on);
}
template <auto shown> static void SetContrast(LongTag& tag, int index, const int& value) {
    tag.Store(index, value);
    const int window = tag.driver.Window;
    if (window == 0 || window == 1) (tag.driver.*shown).SetLong(index, value);
}

// With what the user sees of them
static TagGroup BrightnessParts(Driver& d) {
    return {&d.BrightnessAuto,     &d.BrightnessManual,     &d.BrightnessAutoFront,  &d.BrightnessManualFront,
            &d.BrightnessAutoBack, &d.BrightnessManualBack, &d.TextEnhanceBrightness};
}
static TagGroup ContrastParts(Driver& d) {
    return {&d.ContrastAuto, &d.ContrastManual, &d.ContrastAutoUser, &d.ContrastManualUser};
}

static void UseYieldProc(Driver& d) { d.m_lpfnYield = d.YieldProc.AddressOf<int (*)()>(d.YieldProc.Stored(0)); }

// clang-format off
BrightnessTags::BrightnessTags(Driver& driver) :
    BrightnessAuto(driver, {
        .name    = "BrightnessAuto", .saved = true, .sticky = false, .windows = Windows::EachIfSeveral,
        .enabled = IsBrightnessAutoOffered, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = BrightnessAutoChoice,
        .read    = ReadInWindow<&Driver::BrightnessAutoBack>, .write = SetBrightnessAuto,
        .notify  = true, .panelItems = {TagId::Brightness}, .after = SendBrightnessToPanel }),

    BrightnessManual(driver, {
        .name    = "BrightnessManual", .saved = true, .sticky = false, .windows = Windows::EachIfSeveral,
        .enabled = [](Driver& d) { return d.Gamma == 0 && d.BrightnessAuto != 1; },
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Range(1, d.m_lBrightnessMax, 1, d.m_lBrightnessDefault); },
        .disabled = &Driver::m_lBrightnessDefault,
        .read    = ReadInWindow<&Driver::BrightnessManualBack>, .write = SetBrightnessManual,
        .notify  = true, .panelItems = {TagId::Brightness}, .after = SendBrightnessToPanel }),

    Brightness(driver, {
        .name    = "Brightness", .id = TagId::Brightness, .sticky = false, .windows = Windows::EachIfSeveral,
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) {
            return FoldedChoice(d.BrightnessAuto, d.BrightnessManual, BrightnessIsAuto, -2, d.m_lBrightnessMax); },
        .text    = [](Driver& d, int value) { return LevelText(d, value, BrightnessIsAuto); },
        .shown   = ShowBrightnessOfPage,
        .read    = ReadBrightness, .write = SetBrightness, .scan = ReadBrightnessOfScan,
        .parts   = BrightnessParts,
        .notify  = true, .panelItems = {TagId::Brightness} }),

    ContrastAuto(driver, {
        .name    = "ContrastAuto", .saved = true, .sticky = false, .windows = Windows::EachIfSeveral,
        .enabled = [](Driver& d) { return d.m_bAutoContrast[d.GetImageKind()]; },
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = ContrastAutoChoice, .disabled = 1,
        .write   = SetContrast<&Driver::ContrastAutoUser>,
        .notify  = true, .panelItems = {TagId::Contrast} }),

    ContrastManual(driver, {
        .name    = "ContrastManual", .saved = true, .sticky = false, .windows = Windows::EachIfSeveral,
        .enabled = IsContrastManual, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Range(1, d.m_lContrastMax, 1, MiddleContrast(d)); },
        .disabled = MiddleContrast,
        .write   = SetContrast<&Driver::ContrastManualUser>,
        .notify  = true, .panelItems = {TagId::Contrast} }),

    Contrast(driver, {
        .name    = "Contrast", .id = TagId::Contrast, .sticky = false, .windows = Windows::EachIfSeveral,
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) {
            return FoldedChoice(d.ContrastAuto, d.ContrastManual, ContrastIsAuto, 1, d.m_lContrastMax); },
        .shown   = [](LongTag& tag, int index) { return LevelText(tag.driver, tag.GetLong(index), ContrastIsAuto); },
        .read    = ReadFolded<&Driver::ContrastAuto, &Driver::ContrastManual, ContrastIsAuto>,
        .write   = WriteFolded<&Driver::ContrastAuto, &Driver::ContrastManual, ContrastIsAuto>,
        .parts   = ContrastParts,
        .notify  = true, .panelItems = {TagId::Contrast} }),

    PreviewResolution(driver, {
        .name    = "PreviewResolution", .id = 5373,
        .choice  = [](Driver& d) { return Single(d.PreviewSpeed != 0 ? d.m_aPreviewRes[d.GetImageKind()] : 0); } }),

    PreviewMode(driver, {
        .name    = "PreviewMode", .id = 5411, .saved = true,
        .choice  = [](Driver& d) { return Single(d.PreviewSpeed != 0 ? d.m_aPreviewMode[d.GetImageKind()] : 0); } }),

    PreviewSpeed(driver, {
        .name    = "PreviewSpeed", .saved = true,
        .choice  = OnOff(1), .texts = {{0, "Normal"}, {1, "Fast"}} }),

    PreviewCallback(driver, {
        .name    = "PreviewCallback", .id = 1681,
        .setDefault = [](LongTag&) {} }),                   // the host's function stays

    MoreSettings(driver, {
        .name    = "MoreSettings", .id = 1298,
        .choice  = [](Driver&) { return Single(HasDialogTemplate("MOREDIALOG")); } }),

    ExtendedDialog(driver, {
        .name    = "ExtendedDialog", .id = 1680,
        .choice  = [](Driver&) { return Single(HasDialogTemplate("EXTENDEDDIALOG")); } }),

    YieldProc(driver, {
        .name    = "YieldProc", .id = 1299,
        .after   = UseYieldProc }),

    UseOldAffects(driver, {
        .name    = "UseOldAffects", .id = TagId::UseOldAffects,
        .choice  = OnOff(1) }),

    Bufsize(driver, {
        .name    = "Bufsize", .id = 1287,
        .choice  = Single(8192) }),

    MaxTime(driver, {
        .name    = "MaxTime", .id = 1285,
        .choice  = [](Driver& d) { return Single(d.m_lMaxTimeDefault); } }),

    Bell(driver, {
        .name    = "Bell", .id = 1288,
        .choice  = Single(0) }),

    DisableTimer(driver, {
        .name    = "DisableTimer", .id = 5632,
        .choice  = OnOff() })
{}
// clang-format on
