// The commands and parameter pages that this family has in its own way. Reserved bytes are zeros.
#pragma once
#include "driver/scsi/scan_mode_pages.h"

// clang-format off
// ---- Windows ----
inline constexpr CommandLayout BexaSetWindowData{
    "SetWindowData",
    {Area("reserved", 6), Word("WindowDescripterLength", 44), Byte("WindowIdentifier"), Container(), Bits("Auto", 0x01),
     Word("XAxisResolution", 300), Word("YAxisResolution", 300), Dword("XAxisUpperLeft"), Dword("YAxisUpperLeft"),
     Dword("WindowWidth", 2544), Dword("WindowLength", 3300), Byte("Brightness"), Byte("Threshold"), Byte("Contrast"),
     Byte("ImageComposition", 2), Byte("BitsPerPixel", 8), Word("HalftonePattern"),
     Container(), Bits("PaddingType", 0x07), Bits("RGBFormat", 0x70, 2), Bits("RIF", 0x80), Word("BitOrdering"),
     Byte("CompressionType"), Byte("CompressionArgument"), Area("reserved", 6), Word("Rotation"),
     Container(), Bits("GRC", 0x08), Bits("AEmode", 0x03), Area("reserved", 1)}};
static_assert(BexaSetWindowData.length == 52);

inline constexpr CommandLayout BexaStopBatchCDB{
    "StopBatchCDB",
    {Byte("OperationCode", 0xD8), Container(), Bits("LUN", 0xE0), Area("reserved", 3),
     Container(), Bits("VendorUnique", 0xC0), Bits("Reserved", 0x3C), Bits("Flag", 0x02), Bits("Link", 0x01)}};

// ---- Scan modes: pages of settings, which GET SCAN MODE reads and DEFINE SCAN MODE writes ----
inline constexpr CommandLayout GetScanModeCDB{
    "GetScanModeCDB",
    {Byte("OperationCode", 0xD5), Container(), Bits("PF", 0x10), Bits("LUN", 0xE0),
     Container(), Bits("PageCode", 0x3F, 0x32), Area("reserved", 1), Byte("AllocationLength"),
     Container(), Bits("VendorUnique", 0xC0), Bits("Flag", 0x02), Bits("Link", 0x01)}};

inline constexpr CommandLayout BexaDefineScanModeData{
    "DefineScanModeData",
    {Area("reserved", 3), Byte("BlockDescriptorLength"),
     Container(), Bits("Renewal", 0x80), Bits("PageCode", 0x3F, 0x32), Byte("PageLength", 14),
     Byte("ScanSide"), Byte("BothScanMode"), Area("reserved", 2),
     Container(), Bits("Platen", 0x10), Bits("AUTO_SIZE", 0x20), Bits("BATCH", 0x40, 1), Bits("MF", 0x80),
     Area("reserved", 1), Word("MaximumNumberOfDocumentsInBatchMode"), Container(), Bits("Separation", 0x80),
     Word("AmountOfMargin"), Area("reserved", 3)}};

inline constexpr CommandLayout BexaDefineScanModeDataAddon{
    "DefineScanModeDataAddon",
    {Area("reserved", 3), Byte("BlockDescriptorLength"), Container(), Bits("AddOnPageCode", 0x3F, 0x30),
     Byte("AddOnPageLength", 14), Container(), Bits("Endorser", 0x04), Bits("Addon", 0x02), Bits("Imprinter", 0x01),
     Container(), Bits("Deskew", 0x20), Bits("StapleDetect", 0x10), Bits("DFDultrasonic", 0x04),
     Bits("DFDthickness", 0x02), Bits("DFDlength", 0x01),
     Container(), Bits("MICREnable", 0x04), Bits("Patchcode", 0x02), Bits("Barcode", 0x01),
     Container(), Bits("ReSampling", 0x08), Bits("AutoNewFile", 0x04), Bits("VerifyScan", 0x02),
     Bits("ReSamplingTraditional", 0x01), Area("reserved", 10)}};

inline constexpr CommandLayout ScanModeDataImprinter{
    "DefineScanModeDataAddonImprinter",
    {Area("reserved", 3), Byte("BlockDescriptorLength"), Container(), Bits("ImprinterPageCode", 0x3F, 0x34),
     Byte("ImprinterPageLength", 84), Area("String", 64), Word("XoffsetPrintPosition"), Word("YoffsetPrintPosition"),
     Byte("PrintTiming"), Container(), Bits("Font", 0xC0), Bits("Format", 0x30), Bits("CharacterRotation", 0x0F),
     Byte("PrintOrderStrings"), Byte("CountupTimingCounter"), Byte("CountupAmountCounter"), Byte("ResetTimingCounter"),
     Byte("ResetValueCounter"), Area("reserved", 1), Byte("CountupTimingCounter2"), Byte("CountupAmountCounter2"),
     Byte("ResetTimingCounter2"), Byte("ResetValueCounter2"), Area("reserved", 4)}};

static_assert(BexaDefineScanModeData.length == 20 && BexaDefineScanModeDataAddon.length == 20);
static_assert(ScanModeDataImprinter.length == 90);

// ---- The operator panel ----
inline constexpr CommandLayout BexaPanelData{ // read and sent; the scanner takes no start or stop key
    "ReadPanelData",
    {Container(), Bits("StartKey", 0x80), Bits("StopKey", 0x40),
     Container(), Bits("MFKey", 0x04), Bits("CountOnlyKey", 0x02), Bits("NewFileKey", 0x01),
     Container(), Bits("StartLED", 0x01), Area("reserved", 1), Dword("PanelCounter")}};

// ---- The scanner's margins around the sheet, in 1/1200 inch ----
inline constexpr CommandLayout AmountOfMarginCDB{
    "AmountOfMarginCDB",
    {Byte("OperationCode", 0x28), Container(), Bits("LUN", 0xE0), Byte("DataTypeCode", 0x80), Area("reserved", 1),
     Word("TransferIdentification", 1), Triple("TransferLength", 16), Byte("Control")}};
inline constexpr CommandLayout AmountOfMarginCDBData{
    "AmountOfMarginCDBData",
    {Dword("LeftMargin"), Dword("TopMargin"), Dword("RightMargin"), Dword("BottomMargin")}};
// clang-format on
