#include "driver/scan/rescan/rescan_commands.h"
#include "driver/log/driver_log.h"
#include "driver/scsi/scan_mode_pages.h"
#include "driver/sdk_driver.h"
#include <algorithm>

namespace {
// clang-format off
consteval auto KeptSideLayout(const char* name, unsigned char code, const char* reserved, const char* reserved2) {
    return CommandLayout{name, {Byte("OperationCode", code), Container(), Bits("LUN", 0xE0), Area(reserved, 1),
                                Area(reserved2, 1), Byte("TransferLength", 1), Byte("Control")}};
}
constexpr auto RescanCDB = KeptSideLayout("RescanCDB", 0xC3, "reserved_1971", "reserved_1972");
constexpr CommandLayout RescanData{"RescanData", {Byte("FrontBack")}};
constexpr auto DiscardCDB = KeptSideLayout("DiscardCDB", 0xC4, "reserved_2012", "reserved_2013");
constexpr CommandLayout DiscardCDBData{"DiscardCDBData", {Byte("Front")}}; // 0 is the front here too

constexpr CommandLayout SizeDetectCDB{
    "SizeDetectCDB",
    {Byte("OperationCode", 0x28), Container(), Bits("LUN", 0xE0), Byte("TransferDataType", 0x80),
     Area("reserved_2054", 1), Word("TransferIdentification"), Triple("TransferLength", 16), Area("reserved_2057", 1)}};
constexpr CommandLayout SizeDetectData{
    "SizeDetectData", {Dword("UpperLeftX"), Dword("UpperLeftY"), Dword("Width"), Dword("Length")}};
constexpr CommandLayout MarginData{"MarginData", {Dword("Left"), Dword("Top"), Dword("Right"), Dword("Bottom")}};
// clang-format on

bool IsSheetKept(const Driver& d) {
    if (!d.IsReSampled()) WriteDriverLog("Not Resampling Mode");
    return d.IsReSampled();
}

Rational Inches(int units) { return {units, Driver::m_wBaseResolution}; }

// What the scanner measures in base units. Sums of larger numbers overflow, and out of less comes no page.
constexpr int LargestSheet = 1000 * Driver::m_wBaseResolution, SmallestSheet = Driver::m_wBaseResolution / 10;

// Between the edges of a crooked sheet and those of the area around it
void ReadMargins(Driver& d, const AreaPixels& around) {
    constexpr int OfMargins = 1;
    Command<SizeDetectCDB> cdb;
    cdb.Set<"TransferIdentification">(OfMargins);
    Command<MarginData> data;
    d.ExecuteReadData(cdb, data);
    const int margins[] = {data.Get<"Left">(), data.Get<"Top">(), data.Get<"Right">(), data.Get<"Bottom">()};
    const auto leavesPaper = [](long long before, long long behind, int size) {
        return size - std::abs(before) - std::abs(behind) >= SmallestSheet;
    };
    if (!leavesPaper(margins[0], margins[2], around.Width) || !leavesPaper(margins[1], margins[3], around.Length))
        ThrowError(PixError::Software);
    std::ranges::transform(margins, d.m_SizeDetectMargins, Inches);
    WriteDriverLogF("  MarginLeft=%d  MarginTop=%d  MarginRight=%d  MarginBottom=%d", margins[0], margins[1],
                    margins[2], margins[3]);
}
} // namespace

// ---- The kept sides ----

void ReScanSCSI_Scan(Driver& d, bool front) {
    WriteDriverLog("ReScanSCSI_Scan Start");
    if (!IsSheetKept(d)) return;
    Command<RescanData> side;
    side.Set<"FrontBack">(front ? FrontSide : BackSide);
    try {
        d.ExecuteWriteData(Command<RescanCDB>(), side);
    } catch (int) {
        d.m_ManualFeedPanelWait.Stop();
        throw;
    }
    d.AllReset(bReSamplingScan, 0);
    WriteDriverLog("ReScanSCSI_Scan End");
}

void ReSamplingEnd(Driver& d, bool front) {
    WriteDriverLog("ReSamplingEnd Start");
    if (!IsSheetKept(d)) return;
    Command<DiscardCDBData> side;
    side.Set<"Front">(front ? FrontSide : BackSide);
    d.ExecuteWriteData(Command<DiscardCDB>(), side);
    d.AllReset(0, bReSamplingScan | bReSamplingParameterSet);
    d.IncrementPageCounters(front);
    WriteDriverLog("ReSamplingEnd End");
}

// ---- The size of the sheet ----

CHardPaperSize SCSI_SizeDetect(Driver& d) {
    constexpr AreaPixels WithoutScanner{1000, 0, 4700, 2300};
    WriteDriverLog("SCSI SizeDetect Start");
    std::ranges::fill(d.m_SizeDetectMargins, Rational());
    Command<SizeDetectData> data;
    d.ExecuteReadData(Command<SizeDetectCDB>(), data);
    AreaPixels sheet{data.Get<"UpperLeftX">(), data.Get<"UpperLeftY">(), data.Get<"Width">(), data.Get<"Length">()};
    if (d.m_Device.IsNoDevice()) sheet = WithoutScanner;
    if (std::min(sheet.Width, sheet.Length) < SmallestSheet || std::min(sheet.X, sheet.Y) < -LargestSheet ||
        std::max({sheet.X, sheet.Y, sheet.Width, sheet.Length}) > LargestSheet)
        ThrowError(PixError::Software);

    WriteDriverLog("SizeDetect return");
    WriteDriverLogF("  UpperLeftX=%d  UpperLeftY=%d  Width=%d  Length=%d", sheet.X, sheet.Y, sheet.Width, sheet.Length);
    if (d.Deskew != 0) ReadMargins(d, sheet);
    WriteDriverLog("SCSI SizeDetect End");
    return {Inches(sheet.X), Inches(sheet.Y), Inches(sheet.Width), Inches(sheet.Length)};
}
