// Units, preferences and the operator panel
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/mode_ex.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

// ---- The unit of the default page size is the user's until one is chosen.
static void SetUnitOfPageSize(LongTag& units) {
    Driver& d = units.driver;
    const Choice sizes = d.PageSize.GetChoice();
    const auto found = std::ranges::find(sizes.texts, sizes.defaultText, &SDKChoiceAsciiEntryC::text);
    units = found == sizes.texts.end() ? 1 : d.PageSize.GetUnits(found - sizes.texts.begin());
}
static int ReadOptions(LongTag& tag, int) {
    if (!tag.driver.m_bDriverStarted) return 0;
    try {
        const InquiryInfo info = tag.driver.Inquiry();
        int options = 0;
        for (int i = 0; i < 4; ++i) options |= (info.OptionFlags[i] != 0) << i;
        return options;
    } catch (int) {
        return 0;
    }
}

// ---- Operator panel
static Choice PanelTypes(Driver& d) {
    ChoiceValues types;
    if (d.m_bPanelTypeNormal) types.push_back(1);
    if (d.m_bPanelTypeSimple) types.push_back(2);
    return types.empty() || d.m_bNoPanelChoice ? Single(0) : List(types);
}
static Choice PanelModes(Driver& d) {
    ChoiceValues modes;
    if (d.m_bPanelModeNever) modes.push_back(0);
    if (d.m_bPanelModeAuto) modes.push_back(1);
    if (d.m_bPanelModeAlways) modes.push_back(2);
    if (modes.empty() || d.m_bNoPanelChoice) return Single(0);
    return List(modes, d.m_bPanelModeAuto ? 1 : d.m_bPanelModeAlways ? 2 : 0);
}
static bool HasPanelWindow(Driver& d) { return d.m_pKorPanel && d.m_pKorPanel->GetWindowHandle(); }

static void SetPanelMode(LongTag& tag, int index, const int& mode) {
    Driver& d = tag.driver;
    const int before = tag.GetLong(index);
    tag.Store(index, mode);
    if (mode != before) d.PanelMode.ApplyPanelSetting();
    if (d.m_pKorPanel) d.m_pKorPanel->SetPanelMode(tag.GetLong(index));
}
void PanelModeC::ApplyPanelSetting() {
    if (!driver.m_pKorPanel) return;
    const int mode = GetLong(0);
    if (mode == 0) driver.ShowScanPanel(SW_HIDE, false);
    if (mode == 2 && !IsWindowVisible(driver.m_pKorPanel->GetWindowHandle())) driver.ShowScanPanel(SW_SHOWNA, false);
}

// ---- Prescan: PrescanMode 0 never, 1 and 2 as TagPreScan says, 3 always
static Choice PreScans(Driver& d) {
    const int mode = d.PrescanMode;
    return mode == 1 || mode == 2 ? OnOff() : Single(mode == 3);
}
int TagPreScanC::Read(int) {
    if (!HasPanelWindow(driver)) return 0;
    const int mode = driver.PrescanMode;
    return mode == 3 || (mode != 0 && Stored(0) != 0);
}
void TagPreScanC::WriteOwn(int index, const int& on) {
    const int mode = driver.PrescanMode;
    Store(index, mode == 0 ? 0 : mode == 3 ? 1 : on);
    if (driver.m_bScanning && driver.IsScanThread()) ShareValues();
}

// clang-format off
SettingsTags::SettingsTags(Driver& driver) :
    Units(driver, {
        .name    = "Units", .id = 296, .saved = true, .lockable = false,
        .panel   = Panel::OffUnlessIdle,
        .choice  = List({0, 1, 2}, 1),
        .texts   = {{0, "Pixels"}, {1, "Inches"}, {2, "Centimeters"}, {3, "Points"}},
        .setDefault = SetUnitOfPageSize,
        .notify  = true }),

    OptionUnit(driver, {
        .name    = "OptionUnit", .id = 1816,
        .choice  = Any(0),
        .read    = ReadOptions, .write = [](LongTag&, int, const int&) {},
        .setDefault = [](LongTag&) {},
        .twain   = 0x18028 }),

    UserPreference(driver, {
        .name    = "UserPreference", .saved = true }),

    UserPreferenceSelected(driver, {
        .name    = "UserPreferenceSelected",
        .choice  = OnOff(),
        .read    = [](LongTag& tag, int) -> int { return !tag.driver.UserPreference.GetAscii().empty(); } }),

    AddUserPreferenceEnabled(driver, {
        .name    = "AddUserPreferenceEnabled",
        .enabled = [](Driver& d) {
            return d.UserPreference.GetChoice().GetCount() - 1 < d.UserPreference.GetMaxCount(); },
        .choice  = OnOff() }),

    UserPreferenceEnabled(driver, {
        .name    = "UserPreferenceEnabled",
        .enabled = IsOn<&Driver::UserPreferenceSelected>,
        .choice  = OnOff() }),

    ModeEx(driver, {
        .name    = "ModeEx",
        .enabled = [](Driver& d) { return d.DisableTags.IsTagEnabled(1); },
        .choice  = ReadyModes, .text = ReadyModeText,
        .read    = ReadReadyMode, .write = SetReadyMode }),

    LastError(driver, {
        .name    = "LastError", .id = 2120,
        .choice  = Any(0),
        .read    = [](LongTag& tag, int) -> int { return tag.driver.m_lLastError; },
        .write   = [](LongTag& tag, int, const int& code) { tag.driver.m_lLastError = code; },
        .twain   = 0x8012 }),

    PanelType(driver, {
        .name    = "PanelType", .id = 1804, .saved = true,
        .choice  = PanelTypes, .texts = {{0, "None"}, {1, "Normal"}, {2, "Simple"}},
        .twain   = 0x8015 }),

    PanelMode(driver, {
        .name    = "PanelMode", .id = 1805, .saved = true,
        .choice  = PanelModes, .texts = {{0, "Never show"}, {1, "Auto"}, {2, "Always show"}},
        .write   = SetPanelMode,
        .twain   = 0x8016 }),

    PrescanMode(driver, {
        .name    = "PrescanMode", .id = 1806, .saved = true,
        .enabled = [](Driver& d) { return !(d.m_dwPanelFlags & PanelFlag::NoWindow); },
        .choice  = List({0, 1, 2, 3}, 1), .texts = {{0, "Off"}, {1, "Auto"}, {2, "Manual"}, {3, "All"}},
        .after   = [](Driver& d) { d.SendSettingsToPanel(TagId::PreScan); },
        .twain   = 0x8017 }),

    TagPreScan(driver, {
        .name    = "TagPreScan", .id = TagId::PreScan, .saved = true,
        .enabled = [](Driver& d) { return HasPanelWindow(d) && !SidesScanDifferently(d); },
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .choice  = PreScans,
        .notify  = true,
        .after   = [](Driver& d) { d.SendSettingsToPanel(TagId::PreScan); },
        .twain   = 0x8018 })
{}
// clang-format on
