// What the host program needs beyond a scan's own settings
#include "driver/log/driver_log.h"
#include "driver/scsi/panel_items.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "KorClassLib/scoped_value.h"
#include "sdklib/tags/tag_scopes.h"
#include <algorithm>

// Scanner and panel may fail at any time. These settings then have a neutral value, and the host learns of no error.
template <class Action> static int LogErrors(const char* name, Action action) {
    try {
        return action();
    } catch (int code) {
        WriteDriverLogF("%s: error %d", name, code);
        return 0;
    }
}

// ---- Patch codes ----

static bool IsPatchcodeOffered(Driver& d) {
    return !SidesScanDifferently(d) && (d.ScanType != ScanTypeC::Flatbed || d.ManualFeedEx != 0);
}
static void SetPatchcode(LongTag& tag, int index, const int& on) {
    Driver& d = tag.driver;
    tag.Store(index, on);
    const bool separates = tag.GetLong(index) != 0;
    if (separates || d.TagBatchPartition == 0) FollowInDetectJobSep(d, index, separates);
    if (separates && !d.m_bBatchPartitionPatch && d.TagBatchPartition.Stored(0) != 0)
        d.TagBatchPartition.Write(0, 0); // also while standard feeding hides it
}

// ---- Brightness and contrast as the user sees them: one brightness for each side, one contrast ----

// Enabled as a setting of the windows, with its choice and its disabled value
template <auto ofWindows> static Row<int> ShownFor(Row<int> row) {
    row.enabled = EnabledAs<ofWindows>;
    row.panel = Panel::OffUnlessIdleOrWaiting;
    row.choice = [](Driver& d) { return (d.*ofWindows).GetChoice(); };
    row.disabled = [](Driver& d) { return (d.*ofWindows).GetDisabledValue(); };
    row.notify = true;
    return row;
}
// The back's own, while it has one. Otherwise it is that of the front.
template <auto ofWindows, auto front> static Row<int> ShownForBack(Row<int> row) {
    row = ShownFor<ofWindows>(row);
    row.enabled = IsOn<&Driver::BrightnessBackEnabled>;
    row.disabled = [](Driver& d) { return (d.*front).GetLong(0); };
    return row;
}
template <auto automatic, auto manual> static void WriteBrightness(LongTag& tag, int index, const int& value) {
    const int level = value == BrightnessIsAuto ? value : BrightnessLevel(tag.driver, value);
    WriteFolded<automatic, manual, BrightnessIsAuto>(tag, index, level);
}
static std::string ShowBackBrightness(LongTag& tag, int index) {
    Driver& d = tag.driver;
    return d.BrightnessBackEnabled == 0 ? d.BrightnessFront.GetValueAscii(index) : ShowBrightness(tag, index);
}

// Some of the settings that are asked here ask back.
static bool MayBackDiffer(Driver& d) {
    if (Busy::Is(d.BrightnessBackEnabled, Busy::EnableRule)) return true;
    Busy rule(d.BrightnessBackEnabled, Busy::EnableRule);
    if (!d.m_bPanelBrightnessPerSide || d.Gamma != 0) return false;
    if (d.m_FilterAscBrightnessRange.supported) return d.FilterAsc == 0 && d.FilterTextEnhanced == 0;
    return d.BrightnessAuto == 0;
}
static int BackBrightnessOfFront(Driver& d) {
    return d.FilterTextEnhanced != 0 ? d.TextEnhanceBrightness : d.BrightnessManualFront;
}

static int ReadContrast(LongTag& tag, int) {
    Driver& d = tag.driver;
    const bool automatic = d.ContrastAutoUser != 0 && d.ModelHas(ModelParameter::AutomaticContrast);
    return automatic ? int(ContrastIsAuto) : d.ContrastManualUser;
}
static void WriteContrast(LongTag& tag, int, const int& value) {
    tag.driver.ContrastAutoUser = value == ContrastIsAuto;
    if (value != ContrastIsAuto) tag.driver.ContrastManualUser = value;
}

// ---- Counters of the scanner ----

static int ReadPanelCounter(LongTag& tag, int) {
    return LogErrors("ScannerPanelCounter", [&] { return static_cast<int>(tag.driver.GetReadPanel().PanelCounter); });
}
static int ReadTotalCounter(LongTag& tag, int) {
    return LogErrors("ScannerTotalCounter", [&] {
        const std::optional<ServiceInfo> info = tag.driver.ReadServiceInfo();
        return info ? info->PaperSupply : 0;
    });
}
void ScannerCounterC::WriteCounter(int value) {
    LogErrors(GetName(), [&] {
        if (this == &driver.ScannerPanelCounter) {
            driver.SendPanelSetting(CounterItem, 0, value);
        } else if (std::optional<ServiceInfo> info = driver.ReadServiceInfo()) {
            info->PaperSupply = value;
            if (!driver.SendServiceInfo(*info)) WriteDriverLog("ScannerTotalCounter was not written");
        }
        return 0;
    });
}

// ---- JPEG ----

static constexpr int BestJpeg = 100;
static void UseJpegQuality(Driver& d) { d.m_lJpegQuality = std::clamp(d.JpegCompressionFactor.Stored(0), 0, BestJpeg); }
static void SetTwainJpegQuality(LongTag& tag, int index, const int& quality) {
    static constexpr int LowToHigh[] = {10, 75, 90}; // TWAIN's -3, -2 and -1
    const bool isNamed = quality >= -3 && quality < 0;
    tag.driver.JpegCompressionFactor.SetLong(index, isNamed ? LowToHigh[quality + 3] : quality);
}

// ---- Brightness in TWAIN's measure: 0 to 255 in hundredths, with the middle at 128 in both ----

static int ToDriverBrightness(const Rational& threshold) {
    if (threshold == 128) return 128;
    return (Rational((threshold * 255).IntegerPart(), 256) + Rational(3, 2)).IntegerPart();
}
static LongTag& BrightnessOfThreshold(Driver& d) {
    return d.FilterTextEnhanced != 0 ? d.Brightness : d.BrightnessManual;
}
// As the host set it, while the driver's brightness is still the one that came of it
static Rational ReadThreshold(RationalTag& tag, int index) {
    const Rational threshold = tag.Stored(index);
    const int brightness = BrightnessOfThreshold(tag.driver);
    if (ToDriverBrightness(threshold) == brightness) return threshold;
    return brightness == 128 ? Rational(128) : Rational((brightness - 1) * 256, 255);
}
static void SetThreshold(RationalTag& tag, int index, const Rational& threshold) {
    LongTag& brightness = BrightnessOfThreshold(tag.driver);
    if (!brightness.IsEnabled()) return;
    tag.Store(index, threshold);
    brightness = ToDriverBrightness(threshold);
}

// The colours of the start button stand for the panel's phases.
static constexpr int IdleColour = 1, WaitingColour = 2;
static int ReadStartButtonColour(Driver& d) {
    if (d.PanelMode == 0 || !d.m_pKorPanel) return 0;
    return d.m_pKorPanel->GetPhase() == PanelPhase::WaitsForStart ? WaitingColour : IdleColour;
}
static void SetStartButtonColour(Driver& d, int colour) {
    if (d.PanelMode == 0 || !d.m_pKorPanel) return;
    if (colour == IdleColour) d.m_pKorPanel->SetState(PanelPhase::Idle, false);
    if (colour == WaitingColour) d.m_pKorPanel->SetState(PanelPhase::WaitsForStart, false);
}

// clang-format off
HostTags::HostTags(Driver& driver) :
    PatchcodeEnable(driver, {
        .name    = "PatchcodeEnable", .id = TagId::PatchcodeEnable, .saved = true,
        .enabled = IsPatchcodeOffered,
        .choice  = OnOff(),
        .write   = SetPatchcode,
        .notify  = true,
        .twain   = 0x801B }),

    PatchOrientation(driver, {
        .name    = "PatchOrientation", .id = 1813, .saved = true,
        .enabled = IsOn<&Driver::PatchcodeEnable>, .panel = Panel::OffUnlessIdle,
        .choice  = List({1, 2, 3, 4}),
        .disabled = 1, .texts = quarterTurns,
        .notify  = true,
        .twain   = 0x801C }),

    DetectPatchType(driver, {                                       // a bit for each of the six types
        .name    = "DetectPatchType", .id = 1814, .saved = true,
        .enabled = IsOn<&Driver::PatchcodeEnable>, .panel = Panel::OffUnlessIdle,
        .choice  = Any(63), .disabled = 0,
        .notify  = true,
        .twain   = 0x8024 }),

    StartButtonColor(driver, {
        .name    = "StartButtonColor", .id = 2152,
        .choice  = List({IdleColour, WaitingColour}),
        .read    = [](LongTag& tag, int) {
            return LogErrors("StartButtonColor", [&] { return ReadStartButtonColour(tag.driver); }); },
        .write   = [](LongTag& tag, int, const int& colour) {
            LogErrors("StartButtonColor", [&] { return SetStartButtonColour(tag.driver, colour), 0; }); },
        .twain   = 0x8044 }),

    PanelStatusText(driver, {                                       // no panel of these scanners has room for a text
        .name    = "PanelStatusText", .id = 2153,
        .read    = [](TextTag&, int) { return std::string(); }, .write = [](TextTag&, int, const std::string&) {},
        .twain   = 0x8045 }),

    BrightnessManualFront(driver, ShownFor<&Driver::BrightnessManual>({ .name = "BrightnessManualFront" })),
    BrightnessAutoFront  (driver, ShownFor<&Driver::BrightnessAuto>  ({ .name = "BrightnessAutoFront" })),
    BrightnessFront      (driver, ShownFor<&Driver::Brightness>({
        .name    = "BrightnessFront",
        .shown   = ShowBrightness,
        .read    = ReadFolded<&Driver::BrightnessAutoFront, &Driver::BrightnessManualFront, BrightnessIsAuto>,
        .write   = WriteBrightness<&Driver::BrightnessAutoFront, &Driver::BrightnessManualFront> })),

    BrightnessBackEnabled(driver, {
        .name    = "BrightnessBackEnabled", .saved = true,
        .enabled = MayBackDiffer, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = OnOff(),
        .notify  = true }),

    BrightnessManualBack(driver, {
        .name    = "BrightnessManualBack", .saved = true,
        .enabled = IsOn<&Driver::BrightnessBackEnabled>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return d.BrightnessManual.GetChoice(); }, .disabled = BackBrightnessOfFront,
        .notify  = true }),

    BrightnessAutoBack(driver, ShownForBack<&Driver::BrightnessAuto, &Driver::BrightnessAutoFront>({
        .name    = "BrightnessAutoBack", .saved = true })),

    BrightnessBack(driver, ShownForBack<&Driver::Brightness, &Driver::BrightnessFront>({
        .name    = "BrightnessBack",
        .shown   = ShowBackBrightness,
        .read    = ReadFolded<&Driver::BrightnessAutoBack, &Driver::BrightnessManualBack, BrightnessIsAuto>,
        .write   = WriteBrightness<&Driver::BrightnessAutoBack, &Driver::BrightnessManualBack> })),

    ContrastAutoUser(driver, {
        .name    = "ContrastAutoUser",
        .enabled = EnabledAs<&Driver::ContrastAuto>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = OnOff(), .disabled = 1,
        .notify  = true }),

    ContrastManualUser(driver, {
        .name    = "ContrastManualUser",
        .enabled = EnabledAs<&Driver::ContrastManual>, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = [](Driver& d) { return Range(1, d.m_lContrastMax, 1, MiddleContrast(d)); },
        .disabled = MiddleContrast,
        .notify  = true }),

    ContrastUser(driver, ShownFor<&Driver::Contrast>({
        .name    = "ContrastUser",
        .shown   = [](LongTag& tag, int) { return LevelText(tag.driver, tag.GetLong(0), ContrastIsAuto); },
        .read    = ReadContrast, .write = WriteContrast })),

    ScannerPanelCounter(driver, {
        .name    = "ScannerPanelCounter", .id = TagId::ScannerPanelCounter,
        .enabled = [](Driver& d) { return d.m_ScannerPanelCounterRange.supported; },
        .choice  = [](Driver& d) { return Range(d.m_ScannerPanelCounterRange); },
        .read    = ReadPanelCounter,
        .twain   = 0x8052 }),

    ScannerTotalCounter(driver, {
        .name    = "ScannerTotalCounter", .id = TagId::ScannerTotalCounter,
        .enabled = [](Driver& d) { return d.m_ScannerTotalCounterRange.supported; },
        .choice  = [](Driver& d) { return Range(d.m_ScannerTotalCounterRange); },
        .read    = ReadTotalCounter,
        .twain   = 0x8053 }),

    JpegCompressionFactor(driver, {
        .name    = "JpegCompressionFactor", .id = 4992,
        .choice  = [](Driver& d) { return Range(0, BestJpeg, 1, int(d.m_lJpegQuality)); },
        .read    = [](LongTag& tag, int) { return int(tag.driver.m_lJpegQuality); },
        .after   = UseJpegQuality }),

    TwainJpegQuality(driver, {
        .name    = "TwainJpegQuality", .id = 2172,
        .choice  = [](Driver& d) { return Range(-3, BestJpeg, 1, int(d.m_lJpegQuality)); },
        .read    = [](LongTag& tag, int index) { return tag.driver.JpegCompressionFactor.GetLong(index); },
        .write   = SetTwainJpegQuality,
        .holders = [](Driver& d) { return TagGroup{&d.JpegCompressionFactor}; },
        .twain   = 0x1153 }),

    TwainBatchsepDlg(driver, {
        .name    = "TwainBatchsepDlg", .id = 2171,
        .enabled = &Driver::m_bTwainBatchsepDlgSupported,
        .choice  = Any(0),
        .twain   = 0x805A }),

    TwainBrightness(driver, {
        .name    = "TwainBrightness", .id = 2173,
        .enabled = [](Driver& d) { return d.Brightness.IsEnabled() && d.IsImageKind(ImageKind::BiLevel); },
        .choice  = Range(0, 255, {1, 100}, 128), .disabled = 128,
        .read    = ReadThreshold, .write = SetThreshold,
        .holders = [](Driver& d) {
            return TagGroup{&d.BrightnessManual, &d.BrightnessManualFront, &d.BrightnessManualBack,
                            &d.TextEnhanceBrightness}; },
        .twain   = 0x1123 }),

    TwainMultistream(driver, {
        .name    = "TwainMultistream", .id = 5782,
        .enabled = &Driver::m_bTwainMultistreamSupported,
        .choice  = [](Driver& d) { return Single(d.IsMultiWindowMode()); } }),

    TwainYieldProc(driver, {
        .name    = "TwainYieldProc", .id = 2176,
        .choice  = Any(0),
        .twain   = 0x8061 }),

    WindowIndexedTags(driver, { .name = "WindowIndexedTags", .id = 1889 }),

    DisableTags(driver, {
        .name    = "DisableTags", .id = 1890,
        .choice  = Any(0),
        .twain   = 0x8064 })
{}
// clang-format on

// The value is the address of the host's request.
void TwainBatchsepDlgC::WriteOwn(int, const int& address) {
    const auto* const request = AddressOf<const BatchSepDialogRequest*>(address);
    if (IsBadReadPtr(request, sizeof *request) || request->size != sizeof *request) return;
    const ScopedValue open(m_pDialogRequest, request);
    driver.DoModalDialog(IsWindow(request->parent) ? request->parent : GetActiveWindow(), "EXTENDEDBATCHSEPDIALOG");
}

void WindowIndexedTagsC::BuildTagList() {
    std::vector<int> ids;
    for (const TagRegistryEntry& entry : driver.m_Tags)
        if (entry.id != 0 && entry.tag->IsWindowDependent()) ids.push_back(entry.id);
    Store(std::move(ids));
    m_bBuilt = true;
}
void WindowIndexedTagsC::SetLength(int length) {
    if (!m_bBuilt) LongTag::SetLength(length);
}
void WindowIndexedTagsC::WriteOwn(int index, const int& id) {
    if (!m_bBuilt) Store(index, id);
}

bool DisableTagsC::IsTagEnabled(int mask) { return !driver.GetDialogLimits().isOpen || (GetLong(0) & mask) == 0; }
void DisableTagsC::WriteOwn(int index, const int& mask) {
    if (!driver.GetDialogLimits().isOpen) Store(index, mask);
}
