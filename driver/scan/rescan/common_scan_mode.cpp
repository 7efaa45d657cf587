#include "driver/scan/rescan/common_scan_mode.h"
#include "driver/log/driver_log.h"
#include "driver/scan/rescan/size_detection.h"
#include "driver/scsi/scan_mode_pages.h"
#include "driver/sdk_driver.h"

namespace {
// clang-format off
constexpr CommandLayout ReScanModeData{
    "DefineScanModeData",
    {Area("reserved_1301", 3), Byte("BlockDescriptorLength"), Container(), Bits("PageCode", 0x3F, 0x32),
     Byte("PageLength", 14), Byte("ScanSide"), Byte("Reserved", 1), Area("reserved_1309", 2),
     Container(), Bits("Platen", 0x10), Bits("AUTO_SIZE", 0x20), Bits("BATCH", 0x40, 1), Bits("MF", 0x80),
     Area("reserved_1316", 1), Word("MaximumNumberOfDocumentsInBatchMode"), Area("reserved_1318", 1),
     Word("AmountOfMargin"), Area("reserved_1320", 3)}};
constexpr CommandLayout ReScanModeDataAddon{
    "DefineScanModeDataAddon",
    {Area("reserved_1435", 3), Byte("BlockDescriptorLength"), Container(), Bits("AddOnPageCode", 0x3F, 0x30),
     Byte("AddOnPageLength", 14), Container(), Bits("Endorser", 0x04), Bits("Addon", 0x02), Bits("Imprinter", 0x01),
     Container(), Bits("DFDthickness", 0x02), Bits("DFDlength", 0x01), Container(), Bits("MICREnable", 0x04),
     Container(), Bits("ReSampling", 0x08), Bits("ReSamplingCompatible", 0x01), Area("reserved_1457", 10)}};
static_assert(ReScanModeData.length == 20 && ReScanModeDataAddon.length == 20);
// clang-format on

void SendFeeding(Driver& d, bool batch) {
    const unsigned short sheets = LimitBatch(d, batch);
    Command<ReScanModeData> page;
    page.Set<"ScanSide">(d.m_bBothSides ? BothSides : d.m_bKor_Front ? FrontSide : BackSide);
    page.Set<"Platen">(d.DocumentPlace == FlatbedPlace);
    page.Set<"AUTO_SIZE">(IsSizeOpen(d));
    page.Set<"BATCH">(d.m_bBatchMode);
    page.Set<"MF">(d.ManualFeedEx == ManualFeeding);
    page.Set<"MaximumNumberOfDocumentsInBatchMode">(sheets);
    SendScanModePage(d, page);
}

void SendColours(Driver& d) {
    Command<DefineScanModeDataDropOut> page;
    page.Set<"Renewal">(d.m_ScannerState.Is(bScan));
    page.Set<"EdgeEmphasisIntensity">(d.EdgeEmphasisIntensity);
    page.Set<"AEIntensity">(d.FilterAscBrightness);
    if (!d.IsImageKind(ImageKind::Colour)) {
        page.Set<"FrontDropOutColor">(d.DropOutFront);
        page.Set<"BackDropOutColor">(d.DropOutBack);
        page.Set<"FrontEmphasisColor">(d.ColorEmphasisFront);
        page.Set<"BackEmphasisColor">(d.ColorEmphasisBack);
    }
    SendScanModePage(d, page);
}

void SendAccessories(Driver& d) {
    Command<ReScanModeDataAddon> page;
    page.Set<"Imprinter">(PrintsOnPaper(d));
    page.Set<"DFDthickness">(d.DetectDoubleFeedThickness != 0);
    page.Set<"DFDlength">(d.DetectDoubleFeedLength != 0);
    page.Set<"ReSampling">(d.IsReSampled());
    page.Set<"ReSamplingCompatible">(d.IsReSampled());
    SendScanModePage(d, page);
    SendImprinterPages(d);
}
} // namespace

void ReScanDefineScanMode(Driver& d, bool batch) {
    WriteDriverLog("ReScanDefineScanMode Start");
    const bool isFirst = !d.m_ScannerState.Is(bParameterSet);
    if (isFirst) SendFeeding(d, batch);
    SendColours(d);
    if (isFirst) SendAccessories(d);
    WriteDriverLog("DefineScanMode");
}
