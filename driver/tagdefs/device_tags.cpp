// The device, its windows and its paper source
#include "driver/log/driver_log.h"
#include "driver/sdk_driver.h"
#include "driver/tag_ids.h"
#include "driver/tagdefs/tag_rules.h"
#include "sdklib/debug_log.h"
#include "sdklib/localisation.h"

static Choice ConfigurationPages(Driver& driver) {
    const std::string page = Translate(&driver, "Select Device");
    return Texts({{page}}, page);
}

// One release of the ASPI layer fails on one release of Windows when the bus is asked again.
static bool CanRescan(Driver& driver) {
    OSVERSIONINFOA windows{.dwOSVersionInfoSize = sizeof windows};
    GetVersionExA(&windows);
    const bool isXp = windows.dwMajorVersion == 5 && windows.dwMinorVersion == 1;
    return !isXp || driver.GetDevice().GetAspiFileVersion() != 0x40007;
}
static void RescanBus(LongTag& tag, int, const int& value) {
    if (value != 1) return;
    tag.driver.GetDevice().RescanBus();
    tag.driver.m_DeviceList = {.built = false, .useConfigured = false};
}

// A TWAIN host that scans page by page always takes them from the feeder.
static bool HasScanTypes(Driver& driver) { return driver.IsNotTwain() || driver.TwainScanMode == 0; }
static Choice ScanTypes(Driver& driver) {
    ChoiceValues types;
    types.push_back(ScanTypeC::Automatic);
    if (driver.m_dwFeatures & ModelFeature::Flatbed) types.push_back(ScanTypeC::Flatbed);
    if (driver.m_dwFeatures & ModelFeature::Feeder) {
        types.push_back(ScanTypeC::Feeder);
        if (driver.m_dwFeatures & ModelFeature::BothSides && HasScanTypes(driver)) types.push_back(ScanTypeC::Duplex);
    }
    return List(types);
}
// The default takes hold at once, and a host may choose anew behind it, also with a sheet loaded.
static void SetDefaultType(LongTag& tag) {
    tag.driver.m_bScanTypeLocked = false;
    tag.SDKTagLongC::SetDefaultOne();
}
static void SetTwainScanMode(LongTag& tag, int index, const int& mode) {
    tag.Store(index, mode);
    if (mode == 1 && tag.driver.TagBlankSkip != 0) tag.driver.TagBlankSkip = 0;
}

static void SetScanAhead(LongTag& tag, int index, const int& on) {
    WriteDriverLogF("ScanAhead.SetLong(%d, %d)", index, on);
    tag.Store(index, on);
    SDKDebugPrint(AppLog, "Setting TAG_SCANAHEAD to %d", on);
    if (on == 0 && tag.driver.IsScanOpen() && tag.driver.m_bScanAheadActive) tag.driver.EndScanAhead();
    WriteDriverLog("ScanAhead.SetLong finish");
}

static int WindowId(Driver& driver) {
    using namespace ModelFeature;
    return driver.m_dwFeatures & (BothSides | BackFirst | BackOnly) ? 1690 : 0;
}
static Choice WindowChoice(Driver& driver) {
    if (!(driver.m_dwFeatures & ModelFeature::BothSides) && driver.m_nWindowCountFrontMax <= 1) return Single(0);
    return Range(-driver.m_nWindowCountBackMax, driver.m_nWindowCountFrontMax, 1, 0);
}
static void SelectWindow(LongTag& tag, int index, const int& window) {
    tag.Store(index, window);
    tag.driver.SubWindow = 0; // a newly selected window shows its scan area
}
static std::string WindowText(Driver& driver, int window) {
    if (window < -1) return TranslateFormat(&driver, "Back Window %d", -window);
    if (window > 1) return TranslateFormat(&driver, "Front Window %d", window);
    const bool isOnlyOne = driver.Window.GetChoice().GetCount() == 1;
    return Translate(&driver, window == 1 || isOnlyOne ? "Front" : window == 0 ? "Both" : "Back");
}
static void SetWindowCount(LongTag& tag, int index, const int& count) {
    WriteDriverLogF("%s.SetLong(%d)", tag.GetName(), count);
    tag.Store(index, count);
    if (tag.GetLong(index) > 1) KorHostInfo::SetMultiStreamApp(1); // the program takes several streams
}

// clang-format off
DeviceTags::DeviceTags(Driver& driver) :
    Configurations(driver, {
        .name    = "Configurations", .id = 1536,
        .choice  = ConfigurationPages }),

    Config_1(driver, {
        .name    = "Config_1", .id = TagId::Config_1 }),

    ScannerID(driver, {
        .name    = "ScannerID", .id = TagId::ScannerID }),

    Rescan(driver, {
        .name    = "Rescan",
        .enabled = CanRescan,
        .choice  = Range(0, 1, 1, 0),
        .write   = RescanBus }),

    DefaultPageSize(driver, {
        .name    = "DefaultPageSize", .id = 1538 }),

    Feeder(driver, {
        .name    = "Feeder", .id = TagId::Feeder,
        .choice  = [](Driver& d) { return Single(d.m_lFeederCapabilities); } }),

    ScanType(driver, {
        .name    = "ScanType", .id = TagId::ScanType, .saved = true,
        .enabled = HasScanTypes, .panel = Panel::OffUnlessIdleOrWaiting,
        .choice  = ScanTypes, .disabled = ScanTypeC::Feeder,
        .texts   = {{0, "Automatic"}, {1, "Transparency"}, {2, "Flatbed"}, {3, "Feeder"}, {4, "Duplex"},
                    {5, "Back then Front"}, {6, "Back Only"}},
        .setDefault = SetDefaultType,
        .holders = [](Driver& d) { return TagGroup{&d.DocumentPlace, &d.ScanningSide}; },
        .notify  = true, .panelItems = {TagId::ScanSide} }),

    TwainScanMode(driver, {
        .name    = "TwainScanMode", .id = TagId::TwainScanMode, .saved = true,
        .panel   = Panel::OffUnlessIdle,
        .choice  = [](Driver& d) { return d.IsNotTwain() ? Single(0) : OnOff(); },
        .disabled = [](Driver& d) -> int { return !d.IsNotTwain() && d.ScanType == ScanTypeC::Flatbed; },
        .texts   = {{0, "Batch"}, {1, "Page"}},
        .write   = SetTwainScanMode,
        .notify  = true, .notifyOnly = TagChange::Pop }),

    ManualTimeout(driver, {
        .name    = "ManualTimeout", .id = 1702, .saved = true,
        .enabled = false,                                   // the scanner itself waits for sheets
        .choice  = List({0, -1}, -1), .disabled = &Driver::m_lTimeoutDefault }),

    NopageTimeout(driver, {
        .name    = "NopageTimeout", .id = 5361, .saved = true,
        .choice  = Range(100, 32000, 1, 250),
        .twain   = 0x18019 }),

    MaxPages(driver, {
        .name    = "MaxPages", .id = 1284,
        .choice  = [](Driver& d) { return Single(d.m_lMaxPagesLimit); } }),

    ScanAhead(driver, {
        .name    = "ScanAhead", .id = TagId::ScanAhead, .saved = true,
        .panel   = Panel::OffUnlessIdle,
        .choice  = OnOff(),
        .write   = SetScanAhead,
        .notify  = true, .notifyOnly = TagChange::Pop }),

    ScanAheadMaxPages(driver, {
        .name    = "ScanAheadMaxPages", .id = TagId::ScanAheadMaxPages,
        .choice  = [](Driver& d) { return Range(0, d.m_lMaxPagesLimit, 1, 0); } }),

    ScanAheadPages(driver, {
        .name    = "ScanAheadPages", .id = 1301,
        .read    = [](LongTag& tag, int) { return tag.driver.m_qScan.GetWindowsAhead(); } }),

    Window(driver, {
        .name    = "Window", .id = WindowId, .lockable = false,
        .choice  = WindowChoice, .text = WindowText,
        .write   = SelectWindow,
        .twain   = 0x8034 }),

    SubWindow(driver, {
        .name    = "SubWindow", .id = TagId::SubWindow,
        .choice  = List({0}), .texts = {{0, "Scan Area"}} }),

    SubWindowCount(driver, {
        .name    = "SubWindowCount", .id = 1711, .saved = true, .windows = Windows::Each,
        .choice  = [](Driver& d) { return Range(0, d.SubWindow.GetChoice().GetLong(Choice::Last), 1, 0); } }),

    WindowCountFront(driver, {
        .name    = "WindowCountFront", .id = TagId::WindowCountFront, .saved = true, .lockable = false,
        .choice  = [](Driver& d) { return Range(1, d.m_nWindowCountFrontMax, 1, 1); },
        .write   = SetWindowCount,
        .twain   = 0x8049 }),

    WindowCountBack(driver, {
        .name    = "WindowCountBack", .id = TagId::WindowCountBack, .saved = true, .lockable = false,
        .choice  = [](Driver& d) { return Range(1, d.m_nWindowCountBackMax, 1, 1); },
        .write   = SetWindowCount,
        .twain   = 0x804A }),

    PageSize(driver, {
        .name    = "PageSize", .id = TagId::PageSize, .saved = true, .sticky = false,
        .panel   = Panel::OffUnlessIdle,
        .notify  = true, .panelItems = {TagId::PageSize} })
{}
// clang-format on
