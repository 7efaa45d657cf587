// Noise, edges, exposure and text enhancement
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/localisation.h"
#include "sdklib/setscan_ini.h"
#include <algorithm>

// ---- Edges: EdgeEmphasisEx is a slider that also switches them on
static Choice EdgeIntensities(Driver& d) { return Range(d.m_EdgeEmphasisIntensityRange); }
static int DefaultEdgeIntensity(Driver& d) { return d.m_EdgeEmphasisIntensityRange.defaultValue; }
static int ReadEdgeSlider(LongTag& tag, int index) {
    Driver& d = tag.driver;
    return d.EdgeEmphasis.GetLong(index) != 0 ? d.EdgeEmphasisIntensity.GetLong(index) : DefaultEdgeIntensity(d);
}
static void SetEdgeSlider(LongTag& tag, int index, const int& intensity) {
    tag.driver.EdgeEmphasis.SetLong(index, 1);
    tag.driver.EdgeEmphasisIntensity.SetLong(index, intensity);
}

// ---- Brightness: BrightnessEx is the setting that counts now
bool SDK_DRIVERC::IsAutoBrightness() { return m_AutoExposureRange.supported && BrightnessAuto != 0; }
int SDK_DRIVERC::GetTextEnhancedMode() {
    return std::clamp(ReadSetscanNumber(*this, "TextEnhancedMode", m_lTextEnhancedMode), 0, 1);
}
static LongTag& BrightnessInForce(Driver& d) {
    if (d.IsAutoBrightness()) return d.AEAdjustment;
    if (d.GetTextEnhancedMode() == 1 && d.FilterTextEnhanced != 0 && d.IsImageKind(ImageKind::BiLevel))
        return d.TextEnhanceBrightness;
    if (d.FilterAsc != 0) return d.FilterAscBrightness;
    return d.BrightnessManualFront;
}
static TagGroup BrightnessesInForce(Driver& d) {
    return {&d.AEAdjustment, &d.TextEnhanceBrightness, &d.FilterAscBrightness, &d.BrightnessManualFront};
}
static void SetBrightnessInForce(LongTag& tag, int index, const int& value) {
    Driver& d = tag.driver;
    LongTag& inForce = BrightnessInForce(d);
    (&inForce == &d.BrightnessManualFront && d.m_bInPanelPrescan ? d.Brightness : inForce).SetLong(index, value);
}
static std::string ShowBrightnessInForce(LongTag& tag, int index) {
    return tag.IsEnabled() ? tag.SDKTagBaseC::GetValueAscii(index) : Translate(&tag.driver, "Auto");
}
static void SendExposureToPanel(Driver& d) {
    if (!d.m_PanelExposureRange.supported) return;
    if (d.m_pKorPanel && d.m_pKorPanel->GetPhase() == PanelPhase::Idle) d.UpdateControls(true);
    SendBrightnessToPanel(d);
}

// ---- Text enhancement. Without a setting of its own for it, a model takes automatic brightness.
static bool HasOwnTextSetting(Driver& d) {
    return d.m_AutoExposureRange.supported || d.m_FilterAscBrightnessRange.supported;
}
static int ReadTextEnhanced(LongTag& tag, int index) {
    return HasOwnTextSetting(tag.driver) ? tag.Stored(index) : tag.driver.BrightnessAuto.GetLong(index);
}
static void SetTextEnhanced(LongTag& tag, int index, const int& on) {
    Driver& d = tag.driver;
    tag.Store(index, on);
    if (!HasOwnTextSetting(d)) d.BrightnessAuto.SetLong(index, on);
}
int TextEnhanceBrightnessC::GetSignedLevel() { return 50 - (GetLong(0) - 1) * 101 / 255; }

static bool IsFilterAscOffered(Driver& d) {
    try {
        return d.m_FilterAscBrightnessRange.supported && d.IsImageKind(ImageKind::BiLevel) &&
               d.FilterTextEnhanced == 0 && DitherPattern(d) == 0;
    } catch (int) {
        return false;
    }
}
static bool IsSmoothingOffered(Driver& d) {
    return d.m_SmoothingGrayRange.supported || d.m_SmoothingColorRange.supported;
}

// clang-format off
FilterTags::FilterTags(Driver& driver) :
    TagGomiErase(driver, SavedSwitch("TagGomiErase", 5144, &Driver::m_bGomiEraseSupported, 0x800B)),
    TagNotchErase(driver, SavedSwitch("TagNotchErase", 5145, &Driver::m_bNotchEraseSupported, 0x800C)),
    MedianFilter(driver, SavedSwitch("MedianFilter", 1819, {}, 0x802B)),
    Deskew(driver, SavedSwitch("Deskew", 4176, &Driver::m_bDeskewSupported, 0x800D)),

    DeskewCompatible(driver, {
        .name    = "DeskewCompatible", .id = 2166,
        .mirrors = [](Driver& d) -> LongTag& { return d.Deskew; },
        .twain   = 0x1151 }),

    CropDetect(driver, {
        .name    = "CropDetect", .id = 1821, .saved = true,
        .panel   = Panel::OffUnlessIdle,
        .choice  = List({0, 2}),
        .notify  = true,
        .twain   = 0x8025 }),

    CropMethod(driver, {
        .name    = "CropMethod", .id = 4194, .saved = true,
        .panel   = Panel::OffUnlessIdle,
        .choice  = Single(0),
        .notify  = true,
        .twain   = 0x8026 }),

    EdgeEmphasis(driver, {
        .name    = "EdgeEmphasis", .id = 5141, .saved = true,
        .enabled = [](Driver& d) { return d.m_EdgeEmphasisIntensityRange.supported; }, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return OnOff(d.m_lEdgeEmphasisDefault); },
        .notify  = true,
        .twain   = 0x8011 }),

    EdgeEmphasisIntensity(driver, {
        .name    = "EdgeEmphasisIntensity", .id = 5142, .saved = true,
        .enabled = Reads<&Driver::EdgeEmphasis, 1>, .panel = Panel::OffUnlessIdle,
        .choice  = EdgeIntensities, .disabled = DefaultEdgeIntensity,
        .notify  = true,
        .twain   = 0x8009 }),

    EdgeEmphasisEx(driver, {
        .name    = "EdgeEmphasisEx",
        .choice  = EdgeIntensities,
        .read    = ReadEdgeSlider, .write = SetEdgeSlider }),

    AEAdjustment(driver, {
        .name    = "AEAdjustment", .id = 5143, .saved = true,
        .enabled = [](Driver& d) { return d.IsAutoBrightness(); }, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Range(d.m_AutoExposureRange); },
        .disabled = [](Driver& d) { return d.m_AutoExposureRange.defaultValue; },
        .notify  = true, .panelItems = {TagId::Brightness}, .after = SendExposureToPanel,
        .twain   = 0x8014 }),

    BrightnessEx(driver, {
        .name    = "BrightnessEx",
        .panel   = Panel::OffUnlessIdleOrWaiting,
        .shown   = ShowBrightnessInForce,
        .write   = SetBrightnessInForce,
        .mirrors = BrightnessInForce,
        .holders = BrightnessesInForce }),

    FilterTextEnhanced(driver, {
        .name    = "FilterTextEnhanced", .id = 4880,
        .saved   = [](Driver& d) { return d.m_TextEnhancedRange.supported && HasOwnTextSetting(d); },
        .windows = Windows::EachIfSeveral,
        .enabled = [](Driver& d) { return d.m_TextEnhancedRange.supported && d.IsImageKind(ImageKind::BiLevel); },
        .choice  = OnOff(),
        .read    = ReadTextEnhanced, .write = SetTextEnhanced,
        .notify  = true, .panelItems = {TagId::Brightness, TagId::Contrast},
        .twain   = 0x8029 }),

    FilterTextEnhancedMode(driver, {
        .name    = "FilterTextEnhancedMode", .id = 1848,
        .choice  = [](Driver& d) { return Single(d.GetTextEnhancedMode()); },
        .twain   = 0x1805D }),

    FilterEnhancedColor(driver, {
        .name    = "FilterEnhancedColor", .id = 1828, .saved = true,
        .enabled = IsSmoothingOffered, .panel = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return OnOff(d.m_SmoothingColorRange.defaultValue); },
        .disabled = [](Driver& d) { return d.m_SmoothingColorRange.disabledValue; },
        .notify  = true,
        .twain   = 0x8033 }),

    FilterEnhancedColorInternal(driver, {
        .name    = "FilterEnhancedColorInternal",
        .enabled = [](Driver& d) { return IsSmoothingOffered(d) && d.XResolution.Dpi() < 600; },
        .panel   = Panel::OffUnlessIdle,
        .mirrors = [](Driver& d) -> LongTag& { return d.FilterEnhancedColor; } }),

    FilterIncreaseThinLine(driver, SavedSwitch("FilterIncreaseThinLine", 5146, &Driver::m_bIncreaseThinLineSupported,
                                               0x8041)),

    TextEnhanceBrightness(driver, {
        .name    = "TextEnhanceBrightness", .id = 1850, .saved = true,
        .enabled = IsOn<&Driver::FilterTextEnhanced>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = Range(1, 255, 1, 128), .disabled = 128,
        .notify  = true, .panelItems = {TagId::Brightness},
        .twain   = 0x8057 }),

    FilterAsc(driver, {
        .name    = "FilterAsc", .id = 5149,
        .saved   = [](Driver& d) { return d.m_FilterAscBrightnessRange.supported; }, .windows = Windows::EachIfSeveral,
        .enabled = IsFilterAscOffered,
        .choice  = OnOff(), .disabled = 0,
        .mirrors = [](Driver& d) -> LongTag& { return d.BrightnessAuto; },
        .holders = [](Driver& d) { return TagGroup{&d.BrightnessAuto, &d.BrightnessAutoFront, &d.BrightnessAutoBack}; },
        .twain   = 0x8058 }),

    FilterAscBrightness(driver, {
        .name    = "FilterAscBrightness", .id = 1851,
        .saved   = [](Driver& d) { return d.m_FilterAscBrightnessRange.supported; }, .windows = Windows::EachIfSeveral,
        .enabled = EnabledAs<&Driver::FilterAsc>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Range(d.m_FilterAscBrightnessRange); },
        .disabled = [](Driver& d) { return d.m_FilterAscBrightnessRange.disabledValue; },
        .notify  = true, .panelItems = {TagId::Brightness},
        .twain   = 0x8059 })
{}
// clang-format on
